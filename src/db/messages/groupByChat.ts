/** Lists by chat id, each in the order given. */
export function groupByChat<Item>(
  items: readonly Item[],
  chatIdOf: (item: Item) => string,
): Record<string, Item[]> {
  const chats = new Map<string, Item[]>();
  for (const item of items) {
    const chat = chats.get(chatIdOf(item)) ?? [];
    chat.push(item);
    chats.set(chatIdOf(item), chat);
  }
  return Object.fromEntries(chats);
}

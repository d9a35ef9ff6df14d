export const EChatIdInitial = { singleChatPrefix: "chat_room_" } as const;

const ONE_TO_ONE = /^chat_room_(\d{9})_(\d{9})$/;

/** The id of the chat between two people; twice the same number gives the note to self. */
export function createChatID(one: string, other: string): string {
  const pair = one < other ? `${one}_${other}` : `${other}_${one}`;
  return EChatIdInitial.singleChatPrefix + pair;
}

/** Stands for all groups, and what is shared: they have one choice between them of who may save it. */
export const chatOfGroups = (account: string) => createChatID(account, "");

/** Between two people, or the note to self; anything else is a group. It says nothing of who may be in it. */
export function isOneToOne(chatId: string): boolean {
  return chatId.startsWith(EChatIdInitial.singleChatPrefix);
}

/**
 * Whom `member` talks to in a chat, himself in the note to self. `undefined` if he isn't in it, and for an id
 * that `createChatID` would not have made.
 */
export function partnerInChat(chatId: string, member: string): string | undefined {
  const [, first, second] = ONE_TO_ONE.exec(chatId) ?? [];
  if (!first || !second || first > second) return undefined;
  if (member === first) return second;
  return member === second ? first : undefined;
}

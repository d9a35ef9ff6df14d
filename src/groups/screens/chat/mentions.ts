/** The composer writes a mention as "@" and the member's number; it travels as "@{number}". */
const MENTION = /@(\d{9})(?!\d)/g;

/** Addresses, and numbers of people who aren't members, stay as they were typed. */
export function encodeMentions(text: string, members: readonly string[]) {
  const mentioned = new Set<string>();
  const encoded = text.replace(MENTION, (written, number: string) => {
    if (!members.includes(number)) return written;
    mentioned.add(number);
    return `@{${number}}`;
  });
  return { text: encoded, mentioned: [...mentioned] };
}

/**
 * Whether the language itself has tripped over a value. That would happen at every try, unlike a
 * failure of the disk or the line, so the message is given up rather than left to jam its chat.
 */
export function isPoisoned(error: unknown): boolean {
  return [TypeError, RangeError, SyntaxError, URIError].some((kind) => error instanceof kind);
}

/** The messages that an erasing device names, since it had them. */
import type { NamedMessage } from "@/wire/socket/shapes";

/** For `namesOf`. As one text each, since a pair of columns would be sought in the whole list for each row. */
export const ISNT_NAMED = "sender || ' ' || created NOT IN (SELECT value FROM json_each(?))";

export const namesOf = (messages: readonly NamedMessage[]): string =>
  JSON.stringify(messages.map((message) => message.join(" ")));

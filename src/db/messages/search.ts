import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { currentAccount } from "../engine/account";
import { readRows } from "../engine/execute";
import { and, type Filter, inChat, ofAccount, typeIn, where } from "./filter";
import { selectMessages } from "./rows";

export interface TextMatches {
  conversationId: string;
  count: number;
}

/** LIKE and lower() know the cases of ASCII only, so every letter becomes the set of its forms. */
function patternOf(character: string): string {
  const forms = new Set(
    [character, character.toLowerCase(), character.toUpperCase()].filter(
      (form) => [...form].length === 1,
    ),
  );
  return forms.size > 1 || "*?[".includes(character) ? `[${[...forms].join("")}]` : character;
}

function containing(text: string): Filter {
  const pattern = `*${[...text].map(patternOf).join("")}*`;
  return and(typeIn([EMsgTypes.text]), where("content GLOB ?", pattern));
}

/** A chat's texts that contain `text` in any case, newest first. */
export function findTextMatches(chatId: string, text: string): Promise<MessageRecord[]> {
  const matching = and(inChat(currentAccount(), chatId), containing(text));
  return selectMessages(matching, { index: "byType", rest: "ORDER BY created DESC" });
}

/** How many such texts each chat has, in the order of their first ones. */
export function countTextMatches(text: string): Promise<TextMatches[]> {
  const { sql, params } = and(ofAccount(currentAccount()), containing(text));
  return readRows(
    `SELECT conversationId, count(*) AS count FROM messages WHERE ${sql}
     GROUP BY conversationId ORDER BY min(id)`,
    params,
  );
}

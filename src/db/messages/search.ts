import { ACCENTS, plainText, searchedForms } from "@/core/helpers/search";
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

/** Some keyboards write an accent as a character of its own, behind its letter. */
const WITHOUT_LOOSE_ACCENTS = [...ACCENTS].reduce(
  (text, accent) => `replace(${text}, '${accent}', '')`,
  "content",
);

/** lower() knows ASCII only. Other texts take the slower way, with each letter as a set of forms. */
const HOLDS = `CASE
  WHEN octet_length(content) = length(content)
    THEN instr(lower(replace(content, char(10), ' ')), ?)
  ELSE iif(content GLOB '*[\u0300-\u0328]*', ${WITHOUT_LOOSE_ACCENTS}, content) GLOB ? END`;

/** A mention is stored as a number, and read as a name. */
const MENTIONS = `instr(content, '@{') AND EXISTS
  (SELECT 1 FROM json_each(?) WHERE instr(content, '@{' || value || '}'))`;

function containing(text: string, mentioned: readonly string[]): Filter {
  const sets = searchedForms(text).map((forms) => forms.join(""));
  const pattern = sets.map((set) => (/^[^*?[]$/u.test(set) ? set : `[${set}]`)).join("");
  return and(
    typeIn([EMsgTypes.text]),
    where(`(${HOLDS} OR ${MENTIONS})`, plainText(text), `*${pattern}*`, JSON.stringify(mentioned)),
  );
}

/**
 * A chat's texts that contain `text` whatever the case and the accents, or mention one of `mentioned`,
 * newest first.
 */
export function findTextMatches(
  chatId: string,
  text: string,
  mentioned: readonly string[] = [],
): Promise<MessageRecord[]> {
  const matching = and(inChat(currentAccount(), chatId), containing(text, mentioned));
  return selectMessages(matching, { index: "byType", rest: "ORDER BY created DESC" });
}

/** How many such texts each chat has, in the order of their first ones. */
export function countTextMatches(
  text: string,
  mentioned: readonly string[] = [],
): Promise<TextMatches[]> {
  const { sql, params } = and(ofAccount(currentAccount()), containing(text, mentioned));
  return readRows(
    `SELECT conversationId, count(*) AS count FROM messages WHERE ${sql}
     GROUP BY conversationId ORDER BY min(id)`,
    params,
  );
}

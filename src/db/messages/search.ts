import { searchedForms } from "@/core/helpers/search";
import { EMsgTypes } from "@/wire/enums";
import { ACCENTS, JOINED, plainText } from "@/wire/letters";
import type { TypeWith } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { currentAccount } from "../engine/account";
import { readRows } from "../engine/execute";
import {
  ALIVE,
  and,
  type Filter,
  IN_GROUP,
  inChat,
  ofAccount,
  oneOf,
  READABLE,
  typeIn,
  where,
} from "./filter";
import { messagesBy } from "./rows";

export interface TextMatches {
  conversationId: string;
  count: number;
}

/** Some keyboards write an accent as a character of its own, behind its letter. */
const WITHOUT_LOOSE_ACCENTS = [...ACCENTS].reduce(
  (text, accent) => `replace(${text}, '${accent}', '')`,
  "content",
);

/** Nearly every Persian text has joiners, and seldom another of these marks. */
const WITHOUT_JOINERS = "replace(content, '\u200C', '')";

/** Each replacement takes time in every text. So it is made only for pairs of letters that `wanted` holds, or half of which it begins or ends with. */
function spelledOut(content: string, wanted: string): string {
  const isIn = ([first = "", last = ""]: string) =>
    wanted.includes(first + last) || wanted.startsWith(last) || wanted.endsWith(first);
  return Object.entries(JOINED)
    .filter(([letters]) => isIn(letters))
    .flatMap(([letters, forms]) => [...forms].map((form) => `'${form}', '${letters}'`))
    .reduce((replaced, change) => `replace(${replaced}, ${change})`, content);
}

const WITHOUT_ACCENTS = `iif(content GLOB '*[\u0300-\u0328\u0640\u064B-\u0655\u093C\u09BC]*',
  ${WITHOUT_LOOSE_ACCENTS}, ${WITHOUT_JOINERS})`;

/** lower() knows ASCII only. Other texts take the slower way, with each letter as a set of forms. */
const holds = (text: string) => `CASE
  WHEN octet_length(content) = length(content)
    THEN instr(lower(replace(content, char(10), ' ')), ?)
  ELSE ${spelledOut(WITHOUT_ACCENTS, plainText(text))} GLOB ? END`;

/**
 * A group's text as it is read: "@{number}" gives way to a name of the bound table, or to the number. One
 * text may mention thousands, so that table is read once for all texts, into an index that the engine makes.
 */
const WITH_NAMES = `SELECT group_concat(CASE
    WHEN piece.key = 0 THEN piece.value
    WHEN piece.value NOT GLOB '${"[0-9]".repeat(9)}}*' THEN '@{' || piece.value
    ELSE '@' || ifnull(name, substr(piece.value, 1, 3) || ' ' || substr(piece.value, 4, 3) || ' ' ||
      substr(piece.value, 7, 3)) || substr(piece.value, 11)
  END, '')
  FROM json_each('[' || replace(json_quote(content), '@{', '","') || ']') AS piece
  LEFT JOIN (SELECT key AS number, value AS name FROM json_each(?) LIMIT -1)
    ON number = substr(piece.value, 1, 9)`;

const holdsAsRead = (text: string) => `CASE WHEN instr(content, '@{') AND ${IN_GROUP}
  THEN (WITH named(content) AS (${WITH_NAMES}) SELECT ${holds(text)} FROM named) ELSE ${holds(text)} END`;

/** Names for the people that a text mentions, by number. */
export type MentionNames = Readonly<Record<string, string | undefined>>;

/** What `holds` binds. */
function wantedIn(text: string): string[] {
  const sets = searchedForms(text).map((forms) => forms.join(""));
  const pattern = sets.map((set) => (/^[^*?[]$/u.test(set) ? set : `[${set}]`)).join("");
  return [plainText(text), `*${pattern}*`];
}

function containing(text: string, names: MentionNames): Filter {
  const wanted = wantedIn(text);
  return and(
    typeIn([EMsgTypes.text]),
    // A message that no key has opened holds only ciphertext.
    READABLE,
    where(holdsAsRead(text), JSON.stringify(names), ...wanted, ...wanted),
  );
}

const CAPTION = "iif(json_valid(content), content ->> 'text', NULL)";

/** Where the words stand that a search finds in what isn't a text. Null where there are none. */
const WORDS: Record<Exclude<TypeWith<"content">, typeof EMsgTypes.text>, string | null> = {
  [EMsgTypes.image]: CAPTION,
  [EMsgTypes.video]: CAPTION,
  [EMsgTypes.file]: "iif(json_valid(imageMetaData), imageMetaData ->> 'fileName', '')",
  [EMsgTypes.multiImages]: null,
  [EMsgTypes.voice]: null,
  [EMsgTypes.vemmoMediaFile]: null,
  [EMsgTypes.sticker]: null,
  [EMsgTypes.shareContact]: null,
  [EMsgTypes.groupLink]: null,
};
const WORDED = Object.entries(WORDS).filter(([, words]) => words !== null);
const WORDS_BY_TYPE = `CASE type ${WORDED.map(([type, words]) => `WHEN '${type}' THEN ${words}`).join(" ")} END`;

/** Where a match stands, and no more: a common word is in tens of thousands of a chat's messages. */
export type TextMatch = Pick<MessageRecord, "id" | "created" | "time">;

/** A chat's texts that contain `text` as they are read, whatever the case and the accents, newest first. */
export function findTextMatches(
  chatId: string,
  text: string,
  names: MentionNames = {},
): Promise<TextMatch[]> {
  const { sql, params } = and(inChat(currentAccount(), chatId), containing(text, names));
  return readRows(
    `SELECT id, created, time FROM ${messagesBy("byType")} WHERE ${sql} ORDER BY created DESC`,
    params,
  );
}

function findOtherMatches(chatId: string, text: string): Promise<TextMatch[]> {
  const isWorded = typeIn(WORDED.map(([type]) => type));
  const { sql, params } = and(inChat(currentAccount(), chatId), isWorded, ALIVE);
  return readRows(
    `SELECT id, created, time FROM (SELECT id, created, time, ${WORDS_BY_TYPE} AS content
       FROM ${messagesBy("byType")} WHERE ${sql}) WHERE ${holds(text)}`,
    [...params, ...wantedIn(text)],
  );
}

/** A chat's texts, captions and names of documents that contain `text`, newest first. */
export async function findMatches(
  chatId: string,
  text: string,
  names: MentionNames = {},
): Promise<TextMatch[]> {
  const [texts, others] = await Promise.all([
    findTextMatches(chatId, text, names),
    findOtherMatches(chatId, text),
  ]);
  return [...texts, ...others].sort((one, other) => Number(other.created) - Number(one.created));
}

/** The ids of those whose words are still there. */
export async function matchesLeft(
  chatId: string,
  matches: readonly TextMatch[],
  account = currentAccount(),
): Promise<ReadonlySet<number>> {
  const ids = matches.map(({ id }) => id);
  const { sql, params } = and(
    inChat(account, chatId),
    oneOf("id", ids),
    ALIVE,
    "isDeleted IS NOT 1",
  );
  const left = await readRows<Pick<MessageRecord, "id">>(
    `SELECT id FROM messages NOT INDEXED WHERE ${sql}`,
    params,
  );
  return new Set(left.map(({ id }) => id));
}

/**
 * How many such texts each chat has, in the order of their first ones. It reads the table from end to
 * end: by an index, which goes from chat to chat, each row would be fetched from another part of the file.
 */
export function countTextMatches(text: string, names: MentionNames = {}): Promise<TextMatches[]> {
  const { sql, params } = and(ofAccount(currentAccount()), containing(text, names));
  return readRows(
    `SELECT conversationId, count(*) AS count FROM messages NOT INDEXED WHERE ${sql}
     GROUP BY conversationId ORDER BY min(id)`,
    params,
  );
}

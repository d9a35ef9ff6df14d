/** What stands in the field, and the pure steps that change it. */
import * as z from "zod/mini";
import { safeTrim, trim } from "@/core/helpers/text";
import { recordFrom } from "@/wire/json";

export const MAX_TEXT_LENGTH = 10_000;

const mentionShape = z.object({
  index: z.number(),
  userName: z.string(),
  userNumber: z.string(),
  /** Where its "@" stands. Names can't tell mentions apart: two members may share one. */
  at: z.number(),
});

const compositionShape = z.object({
  mentionsArray: z.catch(z.array(mentionShape), []),
  mentionIndex: z.catch(z.number(), 0),
  value: z.catch(z.string(), ""),
  /** The `created` of the message that these words are to replace, or to be under. None for a draft. */
  edits: z.catch(z.optional(z.string()), undefined),
  /** The `created` of the message that a draft answers. */
  answers: z.catch(z.optional(z.string()), undefined),
});

export type Composition = z.infer<typeof compositionShape>;
type Mention = z.infer<typeof mentionShape>;
export type Member = Pick<Mention, "userName" | "userNumber">;

export const NOTHING_WRITTEN: Composition = { mentionsArray: [], mentionIndex: 0, value: "" };

/** Dictation and pasted pictures leave this stand-in behind. */
const OBJECT_MARK = "\uFFFC";
const INVISIBLES = ["\u200B", "\u200C", "\u200D", OBJECT_MARK];

export function compositionFrom(stored: unknown): Composition {
  const written = recordFrom(stored);
  // Most chats have no draft, and an opening one would wait for the check of nothing.
  return Object.keys(written).length === 0 ? NOTHING_WRITTEN : compositionShape.parse(written);
}

export function hasText({ value }: Composition): boolean {
  return trim(value) !== "";
}

const endOf = ({ at, userName }: Mention) => at + 1 + userName.length;

/** Mentions behind the change move along with the text; one that it touches is a mention no more. */
function splice(written: Composition, [start, end]: [number, number], text: string): Composition {
  const growth = text.length - (end - start);
  return {
    ...written,
    value: written.value.slice(0, start) + text + written.value.slice(end),
    mentionsArray: written.mentionsArray
      .filter((mention) => endOf(mention) <= start || mention.at >= end)
      .map((mention) => (mention.at >= end ? { ...mention, at: mention.at + growth } : mention)),
  };
}

/** The field now reads `text`. Where letters repeat, only the caret tells which of them changed. */
export function withText(written: Composition, text: string, caret = 0): Composition {
  if (INVISIBLES.includes(text)) return { ...NOTHING_WRITTEN, answers: written.answers };
  const { value } = written;
  const longest = Math.min(value.length, text.length);
  let tail = 0;
  const extendTail = (most: number) => {
    while (tail < most && value.at(-1 - tail) === text.at(-1 - tail)) tail++;
  };
  extendTail(Math.min(longest, text.length - caret));
  let head = 0;
  while (head < longest - tail && value[head] === text[head]) head++;
  // Where the keyboard has corrected an earlier word, what follows it up to the caret is as it was.
  extendTail(longest - head);
  return splice(written, [head, value.length - tail], text.slice(head, text.length - tail));
}

/** Whether an "@" has just been typed in front of the caret, also over what was selected. */
export function isAtTyped({ value }: Composition, text: string, caret: number): boolean {
  return text[caret - 1] === "@" && (text.length > value.length || value[caret - 1] !== "@");
}

function withEntry(
  written: Composition,
  { userName, userNumber }: Member,
  at: number,
): Composition {
  const entry = { index: written.mentionIndex, userName, userNumber, at };
  return {
    ...written,
    mentionsArray: [...written.mentionsArray, entry],
    mentionIndex: written.mentionIndex + 1,
  };
}

/** Completes the "@" in front of the caret. */
export function withMention(written: Composition, member: Member, caret: number): Composition {
  return withEntry(splice(written, [caret, caret], `${member.userName} `), member, caret - 1);
}

function followedBy(written: Composition, piece: string | Member): Composition {
  const { value } = written;
  if (typeof piece === "string") return { ...written, value: value + piece };
  return withEntry({ ...written, value: `${value}@${piece.userName}` }, piece, value.length);
}

/** Texts and the members mentioned between them, in reading order. */
export function compositionOf(pieces: readonly (string | Member)[]): Composition {
  return pieces.reduce(followedBy, NOTHING_WRITTEN);
}

/**
 * Puts a text that could not be sent back in front of what was typed since, but behind those that were sent `earlier`, if
 * they stand there.
 */
export function withUnsent(written: Composition, unsent: Composition, earlier = ""): Composition {
  const answers = written.answers ?? unsent.answers;
  if (!hasText(written)) return { ...unsent, answers };
  const place = earlier && `${written.value}\n`.startsWith(`${earlier}\n`) ? earlier.length : 0;
  const joined = splice(
    { ...written, answers },
    [place, place],
    place ? `\n${unsent.value}` : `${unsent.value}\n`,
  );
  const start = place && place + 1;
  return unsent.mentionsArray.reduce(
    (all, mention) => withEntry(all, mention, start + mention.at),
    joined,
  );
}

/** The text as it is sent: trimmed, and with "@{number}" for each mention. */
export function outgoingText({ value, mentionsArray }: Composition): string {
  const encoded = mentionsArray
    .toSorted((a, b) => b.at - a.at)
    .reduce(
      (text, mention) =>
        `${text.slice(0, mention.at)}@{${mention.userNumber}}${text.slice(endOf(mention))}`,
      value,
    );
  return safeTrim(encoded.replaceAll(OBJECT_MARK, ""));
}

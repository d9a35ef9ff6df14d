/**
 * Works out what the phones must hold after these deeds, and how they differ from that. Nothing
 * here has side effects.
 */

/** A message as a phone holds it. People are named by their numbers. */
export interface Held {
  chatId: string;
  created: string;
  author: string;
  /** Its first word is its label, which no other message has and no edit changes. */
  text: string;
  /** A voice note has only a label. */
  hasText: boolean;
  /** The label of the message that it answers, while its bubble can show that. */
  quotes?: string | undefined;
  isEdited: boolean;
  reactions: Record<string, string | undefined>;
  isSent: boolean;
  /** The same person wrote it on another device. */
  isFromOtherDevice?: boolean;
}

export interface History {
  /** In the order of storing. */
  messages: Held[];
  isListed: boolean;
}

/**
 * "either" is the outcome of a race that both sides may rightly win. Somebody who wasn't in the
 * group when a message was changed has the old version, which is "stale", or "unknown" if he may
 * not have the message at all.
 */
export type Presence = "there" | "gone" | "either" | "stale" | "unknown";

type Face = Pick<Held, "text" | "quotes" | "isEdited" | "reactions">;

export interface Expected extends Face {
  on: Record<string, Presence>;
}

export interface Deed {
  /** The deed's line in the journal. */
  says: string;
  /** The label of the message that the deed concerns; without one it concerns all that were written before it. */
  label?: string;
  apply(message: Expected, label: string): void;
  /** A kill interrupted the deed, so it counts for everybody or for nobody. */
  isInDoubt?: boolean;
}

/** By the number of the device's owner. A second device has its name behind that. */
export type Histories = Record<string, History>;

export const labelOf = ({ text }: Pick<Held, "text">) => text.replace(/ .*/s, "");

/** Every choice of the deeds in doubt, the one with all of them first. */
function* courses([first, ...rest]: readonly Deed[]): Generator<Deed[]> {
  if (!first) return yield [];
  for (const later of courses(rest)) {
    yield [first, ...later];
    if (first.isInDoubt) yield later;
  }
}

function expectedAfter(deeds: readonly Deed[], label: string): Expected {
  const message = { text: "", isEdited: false, reactions: {}, on: {} };
  for (const deed of deeds) deed.apply(message, label);
  return message;
}

function shown({ text, quotes, isEdited, reactions }: Face): string {
  const given = Object.entries(reactions).flatMap(([by, key]) => (key ? `${key} of ${by}` : []));
  const answer = quotes ? ` to ${quotes}` : "";
  return [`"${text}"${answer}${isEdited ? " (edited)" : ""}`, ...given.sort()].join(" + ");
}

function faultOf(copies: readonly Held[], expected: Expected, owner: string): string | undefined {
  const [copy] = copies;
  const [number = ""] = owner.split(" ");
  const presence = expected.on[number] ?? "gone";
  if (presence === "unknown") return undefined;
  if (!copy) return presence === "there" || presence === "stale" ? "is lost" : undefined;
  if (presence === "gone") return "should be gone";
  if (copies.length > 1) return `is there ${copies.length} times`;
  if (presence === "stale") return undefined;
  if (shown(copy) !== shown(expected)) return `is ${shown(copy)}, not ${shown(expected)}`;
  return copy.isSent ? undefined : "shows as not sent";
}

function differenceOf(label: string, all: readonly Deed[], histories: Histories): string[] {
  const written = all.findIndex((deed) => deed.label === label);
  const deeds = all.filter((deed, at) => at >= written && (deed.label ?? label) === label);
  let nearest: string[] | undefined;
  for (const course of courses(deeds)) {
    const expected = expectedAfter(course, label);
    const faults = Object.entries(histories).flatMap(([owner, { messages }]) => {
      const copies = messages.filter((message) => labelOf(message) === label);
      const canQuote = messages.some((message) => labelOf(message) === expected.quotes);
      const quotes = canQuote ? expected.quotes : undefined;
      const fault = faultOf(copies, { ...expected, quotes }, owner);
      return fault ? `${label} at ${owner} ${fault}` : [];
    });
    if (faults.length === 0) return [];
    if (!nearest || faults.length < nearest.length) nearest = faults;
  }
  return [[nearest?.join("; "), ...deeds.map(({ says }) => says)].join("\n    ")];
}

/** One entry for each message that is wrong, with all that was done to it. */
export function differences(deeds: readonly Deed[], histories: Histories): string[] {
  const held = Object.values(histories).flatMap(({ messages }) => messages.map(labelOf));
  const labels = new Set([...deeds.flatMap(({ label }) => label ?? []), ...held]);
  const hidden = Object.entries(histories).filter(([, it]) => it.messages[0] && !it.isListed);
  return [
    ...[...labels].flatMap((label) => differenceOf(label, deeds, histories)),
    ...hidden.map(([owner]) => `The chat has messages at ${owner}, and isn't in the list`),
  ];
}

import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { wasRefused } from "../message/deliveryMarks";

/** What an open chat tells a person who can't see it. */
export interface News {
  /**
   * The newest message there has been. An older message is no news when it becomes the newest
   * again.
   */
  upTo: number;
  /** The ids of what others have sent since, oldest first. */
  arrived: readonly number[];
  isRefused: boolean;
}

/** Whoever comes back to more than that reads the list. */
const MOST_TOLD = 10;

type Window = Readonly<{ newest: MessageRecord | null; messages: readonly MessageRecord[] }>;

/** The notice that a friend's key has changed is of the phone's own making, and news. */
const isNews = ({ isMine, type }: MessageRecord) => !isMine || type === EMsgTypes.keyChanged;

/** After a restore, older messages may have higher ids than the newest. */
export const noNewsIn = ({ newest, messages }: Window): News => ({
  upTo: Math.max(newest?.id ?? 0, ...messages.map(({ id }) => id)),
  arrived: [],
  isRefused: newest !== null && wasRefused(newest),
});

export function newsAfter(last: News, { newest, messages }: Window): News {
  if (!newest || newest.id < last.upTo) return last;
  const isRefused = wasRefused(newest);
  if (newest.id === last.upTo && isRefused === last.isRefused) return last;
  // Further up in a chat its newest message isn't held.
  const held = messages[0]?.id === newest.id ? messages : [newest];
  const known = held.findIndex(({ id }) => id <= last.upTo);
  const added = held.slice(0, known < 0 ? undefined : known).filter(isNews);
  const arrived = [...last.arrived, ...added.map(({ id }) => id).reverse()].slice(-MOST_TOLD);
  return { upTo: newest.id, arrived, isRefused };
}

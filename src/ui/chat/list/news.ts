import type { MessageRecord } from "@/wire/records/message";
import { wasRefused } from "../message/deliveryMarks";

/** What an open chat tells a person who can't see it. */
export interface News {
  /**
   * The newest message there has been. An older message is no news when it becomes the newest
   * again.
   */
  upTo: number;
  arrived: MessageRecord | null;
  isRefused: boolean;
}

export function newsAfter(last: News, newest: MessageRecord | null): News {
  if (!newest || newest.id < last.upTo) return last;
  const isRefused = wasRefused(newest);
  if (newest.id === last.upTo && isRefused === last.isRefused) return last;
  return { upTo: newest.id, arrived: newest.isMine ? null : newest, isRefused };
}

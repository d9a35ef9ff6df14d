import { refusalText } from "@/api/refusalText";
import { showMessage } from "@/core/alerts";
import { mayShowChats } from "@/core/appLock";
import { within } from "@/core/async/within";
import { recordFrom } from "@/wire/json";
import { NETWORK_FULL } from "@/wire/socket/line";

const MINUTE_MS = 60_000;
/**
 * Limits that a person can run into, each with how long its notice isn't repeated: many events may
 * meet the same limit, and an event that was put off is tried again and again, for days if need be.
 * Any other refusal is for whoever sent the event to deal with.
 */
const SAY_AGAIN_AFTER_MS = {
  inbox_full: 60 * MINUTE_MS,
  message_too_large: MINUTE_MS,
  [NETWORK_FULL]: 60 * MINUTE_MS,
  not_answered_yet: MINUTE_MS,
};
const LIMITS = Object.entries(SAY_AGAIN_AFTER_MS);

/** The server's answer to an event that is too large, used for one that can't even be sent. */
export const TOO_LARGE = { status: "error", data: { statusCode: "message_too_large" } };

/** A browser shows the server's reason only to a phone that polls, and polling is tried last. */
export function reasonOf(error: Error): string {
  const { responseText } = recordFrom("context" in error && error.context);
  if (recordFrom(responseText).message !== NETWORK_FULL) return error.message;
  sayIfOverLimit({ data: { statusCode: NETWORK_FULL } });
  return NETWORK_FULL;
}

/** By code: whether its notice was just shown. */
const wasJustSaid = new Map<string, () => boolean>();

export function sayIfOverLimit(reply: unknown): void {
  const { statusCode: code, awaitsFirst } = recordFrom(recordFrom(reply).data);
  // The group's chat says that itself.
  if (awaitsFirst) return;
  const [statusCode, pause = 0] = LIMITS.find(([limit]) => limit === code) ?? [];
  if (!statusCode || !mayShowChats()) return;
  if (wasJustSaid.get(statusCode)?.()) return;
  wasJustSaid.set(statusCode, within(pause));
  showMessage(refusalText({ statusCode }));
}

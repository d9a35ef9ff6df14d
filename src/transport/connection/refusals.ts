import { refusalText } from "@/api/refusalText";
import { showMessage } from "@/core/alerts";
import { mayShowChats } from "@/core/appLock";
import { recordFrom } from "@/wire/json";

/** What a person can run into. Any other refusal is for whoever sent the event to deal with. */
const LIMITS = ["inbox_full", "message_too_large", "not_answered_yet"];
/** What was put off is tried again and again, and many events may meet the same limit. */
const SAY_AGAIN_AFTER_MS = 60_000;

/** The server's answer to an event that is too large, for one that can't even be brought there. */
export const TOO_LARGE = { status: "error", data: { statusCode: "message_too_large" } };

const saidAt = new Map<string, number>();

export function sayIfOverLimit(reply: unknown): void {
  const statusCode = LIMITS.find((code) => code === recordFrom(recordFrom(reply).data).statusCode);
  if (!statusCode || !mayShowChats()) return;
  if (Date.now() - (saidAt.get(statusCode) ?? 0) < SAY_AGAIN_AFTER_MS) return;
  saidAt.set(statusCode, Date.now());
  showMessage(refusalText({ statusCode }));
}

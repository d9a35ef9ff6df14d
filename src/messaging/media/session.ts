import { logFailure } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { socketService, storeMediaSession } from "@/transport";
import { EScoketEvents } from "@/wire/enums";

const SESSION_DEADLINE_MS = 10_000;
const RENEWED_BEFORE_MS = 6 * 60_000;

/** Renews the credentials for the file store if the server thinks it time. Never rejects. */
export async function validateMediaSessionExpiry(): Promise<void> {
  try {
    const session = await socketService.askServer(
      EScoketEvents.CHECK_SESSION_TOKEN_EXPIRY,
      { expiry: prefs.bucketExpiry.get() || null },
      { deadlineMs: SESSION_DEADLINE_MS },
    );
    await storeMediaSession(session);
  } catch (error) {
    logFailure("Checking the media session", error);
  }
}

/** An expiry that is no date never comes. */
export async function renewMediaSessionIfDue(): Promise<void> {
  const left = Date.parse(prefs.bucketExpiry.get()) - getAccurateTime();
  if (left < RENEWED_BEFORE_MS) await validateMediaSessionExpiry();
}

import { device } from "@/device";
import { globalState } from "../globalState";

/** Call it before waiting. The result tells whether the same account is still signed in. */
export function watchAccount(): () => boolean {
  const userNumber = globalState.currentUser;
  return () => globalState.currentUser === userNumber;
}

/** Since the app was started. An app that was opened in the background counts as left. */
let departures = Number(device.appState.current() === "background");
device.appState.onChange((state) => {
  if (state === "background") departures++;
});

/** For what has opened the app, which the start comes to only after a while. */
export const wasLeftSinceStart = (): boolean => departures > 0;

/**
 * Call it as a secret has been typed. The result tells whether the app has been left since: whoever is back
 * by the time of the answer may be somebody else.
 */
export function watchLeaving(): () => boolean {
  const before = departures;
  return () => departures > before || device.appState.current() === "background";
}

export interface ReplyGuard {
  /** Call it before asking. The result tells whether the answer is still wanted. */
  begin(): () => boolean;
  /** Nobody waits any more, as when the screen has closed. */
  cancel(): void;
}

/** An answer is too late once the question was asked again, dropped, or the account changed. */
export function createReplyGuard(): ReplyGuard {
  let latest = 0;
  return {
    begin() {
      const turn = ++latest;
      const isSameAccount = watchAccount();
      return () => turn === latest && isSameAccount();
    },
    cancel() {
      latest++;
    },
  };
}

import { device } from "@/device";
import { globalState } from "../globalState";

/** Call it before waiting. The result tells whether the same account is still signed in. */
export function watchAccount(): () => boolean {
  const userNumber = globalState.currentUser;
  return () => globalState.currentUser === userNumber;
}

let departures = 0;
let isCounting = false;

function countDepartures(): void {
  if (isCounting) return;
  isCounting = true;
  device.appState.onChange((state) => {
    if (state === "background") departures++;
  });
}

/**
 * Call it as a secret has been typed. The result tells whether the app has been left since: whoever is back
 * by the time of the answer may be somebody else.
 */
export function watchLeaving(): () => boolean {
  countDepartures();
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

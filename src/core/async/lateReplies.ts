import { globalState } from "../globalState";

/** Call it before waiting. The result tells whether the same account is still signed in. */
export function watchAccount(): () => boolean {
  const userNumber = globalState.currentUser;
  return () => globalState.currentUser === userNumber;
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

/**
 * What has been proven of the owner since the account became the current one. Only `core/appLock.ts` and its
 * neighbour `ownerHere.ts` read and write it.
 */
interface Proofs {
  /** The account that these proofs hold for, and no other. */
  account: string;
  hasPin: boolean;
  /** When somebody typed the PIN that has opened the chats last. */
  typedAt?: number;
  /** The chats were opened before the server was heard, which may have another PIN. */
  isUnheard?: boolean;
  /** Undefined until the lock has looked whether the account asks for it. */
  isPasswordOwed?: boolean;
  /**
   * "here": the PIN was typed amid the open app, for the page that is still there. "away": the app was then left for
   * so long that somebody else may hold the phone.
   */
  owner?: "here" | "away" | undefined;
  /** What was begun on such a page may be finished though that has closed. */
  mayFinish?: () => boolean;
}

const NOTHING: Proofs = { account: "", hasPin: false };

let proofs = NOTHING;

export function proofsOf(account: string): Readonly<Proofs> {
  return account !== "" && proofs.account === account ? proofs : { ...NOTHING, account };
}

export function noteProofs(account: string, change: Partial<Omit<Proofs, "account">>): void {
  proofs = { ...proofsOf(account), ...change };
}

/** Whoever signs in next has proven nothing, the same account included. */
export function forgetProofs(): void {
  proofs = NOTHING;
}

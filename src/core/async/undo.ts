import { ExpectedError } from "@/wire/expected";
import { watchAccount } from "./lateReplies";

export interface UndoableChange<Reply> {
  /** Shows or stores the change before the server has agreed. */
  apply(): unknown;
  request(): Promise<Reply>;
  undo(): unknown;
  /** For requests that resolve with a refusal. A rejection always counts as one. */
  isRefused?(reply: Reply): boolean;
}

/**
 * Makes a change at once and takes it back if the server refuses. Settles as the request does. After
 * an account switch nothing is taken back, since `undo` would write into the other account.
 */
export async function withUndo<Reply>(change: UndoableChange<Reply>): Promise<Reply> {
  const isSameAccount = watchAccount();
  await change.apply();
  if (!isSameAccount()) throw new ExpectedError("The account changed before the request was sent");
  let isAccepted = false;
  try {
    const reply = await change.request();
    isAccepted = !change.isRefused?.(reply);
    return reply;
  } finally {
    if (!isAccepted && isSameAccount()) await change.undo();
  }
}

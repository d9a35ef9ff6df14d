import type { CallParticipant } from "../currentCall";
import { runningCall, updateCall, updateParticipant } from "../lifecycle";
import { peersOf } from ".";

/** How long the screen shows why somebody isn't there. */
const SHOWN_MS = 3000;

/** The last of the others stays: without anybody it would be no call. */
export function dropParticipant(key: number, userNumber: string): void {
  const call = runningCall();
  if (call?.key !== key) return;
  const [first, ...rest] = call.participants.filter(
    ({ person }) => person.userNumber !== userNumber,
  );
  if (!first) return;
  peersOf(key)?.remove(userNumber);
  updateCall(key, { participants: [first, ...rest] });
}

export function dropAfterShowing(userNumber: string, state: CallParticipant["state"]): void {
  const key = runningCall()?.key;
  if (key === undefined || !updateParticipant(key, userNumber, { state })) return;
  setTimeout(() => dropParticipant(key, userNumber), SHOWN_MS);
}

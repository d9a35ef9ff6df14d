/**
 * Somebody who knows only a former PIN may have erased chats here, and the backup is then all that their owner has. It
 * stays as it is until the new PIN is typed.
 */
import { withDeadline } from "@/core/async/deadline";
import { isByFormerPin, isHeldForPin } from "@/core/heldForPin";
import { untilConnected } from "@/core/state/socket";
import { getAccurateTime } from "@/core/time/clock";
import { InitSocket } from "@/transport";

const CONNECTION_WAIT_MS = 10_000;

/** The server tells of a new PIN as it greets this phone. */
async function untilGreeted(): Promise<void> {
  await withDeadline(untilConnected(), CONNECTION_WAIT_MS, "A connection");
  await InitSocket();
}

/** For whatever takes the place of what is stored. */
export async function waitsForPin(): Promise<boolean> {
  await untilGreeted();
  return isHeldForPin(getAccurateTime());
}

/** For a purge. What the owner's reverse PIN has begun goes on, whoever has the phone by now. */
export async function wasForFormerPin(decidedAt: number): Promise<boolean> {
  await untilGreeted();
  return isByFormerPin(decidedAt);
}

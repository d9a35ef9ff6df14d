/**
 * What the server does for an account that is closed. Its phone says farewell too, but has little time for that, and
 * perhaps no line.
 */
import { inStretches, type Steps } from "../steps";
import { MINUTE } from "../time";
import { circleOf } from "./connecting/friendLists";
import { leaveOnClosing } from "./groups/wiping";
import { sayFarewell } from "./handlers/friends";
import type { Hub } from "./hub";
import { eraseAtPartner } from "./messages/erasure";

const WHAT = "Taking leave for a closed account";
const TRY_AGAIN_AFTER = MINUTE;

/** Each step may be taken twice: a server that was stopped meanwhile begins anew. */
function* leaveAll(hub: Hub, account: string): Steps {
  const { farewells } = hub.store;
  const closedAt = farewells.owedSince(account);
  if (closedAt === null) return;
  const from = { account, udid: "", address: "" };
  const circle = yield* circleOf(hub.store, account);
  yield* inStretches(circle, (friend) => {
    eraseAtPartner(hub, from, friend, closedAt);
    sayFarewell(hub, from, friend, String(closedAt));
  });
  yield* leaveOnClosing(hub, from, closedAt);
  farewells.settle(account);
}

function begin(hub: Hub, account: string): void {
  const steps = () => leaveAll(hub, account);
  hub.errands.run({ account, address: "" }, WHAT, steps, (error) => {
    hub.settings.reportFault(WHAT, error);
    // The server may have been stopped by then, so nothing is read before the errand's turn.
    setTimeout(() => begin(hub, account), TRY_AGAIN_AFTER).unref();
  });
}

/** Does nothing for an account that is open, or has taken leave. */
export function takeLeave(hub: Hub, account: string): void {
  if (hub.store.farewells.owedSince(account) !== null) begin(hub, account);
}

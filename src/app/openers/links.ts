import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { noteEntry } from "@/core/state/chatInFront";
import { device } from "@/device";
import { receiveHandedIn } from "@/services/links/handedIn";
import { handleOpenedLink, takeUpIfOpen } from "@/services/links/launch";
import { onFreshPage } from "@/services/session/freshPage";

/** Settles at once for which account the share is, whoever unlocks the app in the end. */
async function followHandedIn(): Promise<void> {
  await receiveHandedIn();
  await takeUpIfOpen();
}

/** With nobody signed in, it may lead to a sign-in. */
async function followLink(address: string): Promise<void> {
  noteEntry();
  if (!globalState.currentUser) await onFreshPage({ address });
  await handleOpenedLink(address);
}

export function listenForLinks(): void {
  device.links.onURL((address) => inBackground("Following a link", followLink(address)));
  device.links.onSharedIn(() => inBackground("Offering what was dropped", followHandedIn()));
  inBackground("Receiving what was shared", receiveHandedIn());
}

import { inBackground } from "@/core/debugLog";
import { device } from "@/device";
import { receiveHandedIn } from "@/services/links/handedIn";
import { handleOpenedLink, takeUpIfOpen } from "@/services/links/launch";

/** Settles at once for which account the share is, whoever unlocks the app in the end. */
async function followHandedIn(): Promise<void> {
  await receiveHandedIn();
  await takeUpIfOpen();
}

export function listenForLinks(): void {
  device.links.onURL((address) => inBackground("Following a link", handleOpenedLink(address)));
  device.links.onSharedIn(() => inBackground("Offering what was dropped", followHandedIn()));
  inBackground("Receiving what was shared", receiveHandedIn());
}

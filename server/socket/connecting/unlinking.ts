import { EScoketEvents } from "@/wire/enums";
import { idFor } from "../../security/deviceHandle";
import { unlinkDevice } from "../../security/sessions";
import type { DeviceRef } from "../../store/devices";
import { MINUTE } from "../../time";
import type { Hub } from "../hub";
import { accountChannel } from "../messages/messages";
import { checkSession, turnAway } from "./lifecycle";

/** The longest transfer, and a sign-in. What takes longer has broken off, and is begun anew. */
const LINKED_WITHIN = 15 * MINUTE;

/** Tells a device that was unlinked to sign out, now or when it returns, and the others to forget it. */
export function sayUnlinked(hub: Hub, device: DeviceRef): void {
  const { store, connections, post, pushes } = hub;
  const { account, udid } = device;
  // The device may have been linked anew meanwhile.
  if (store.devices.find(device)?.role !== "replaced") return;
  const notice = {
    event: EScoketEvents.LOGOUTUSER,
    payload: { deviceUdid: udid },
    sender: account,
    conversationId: accountChannel(account),
    topic: udid,
  };
  if (store.accounts.get(account).state !== "closed") {
    for (const other of store.devices.holding(account)) {
      post.sendOnce(other, { ...notice, payload: { deviceUdid: idFor(other, udid) } });
    }
  }
  pushes.clearShownOn(device, notice);
  const present = connections.ofDevice(device).filter((it) => checkSession(hub, it));
  post.sendOnce(device, notice);
  for (const connection of present) turnAway(hub, connection);
}

/** For links that broke off where neither device could say so. */
export function dropHalfLinked(hub: Hub): void {
  for (const device of hub.store.devices.halfLinked(Date.now() - LINKED_WITHIN)) {
    unlinkDevice(hub, device);
  }
}

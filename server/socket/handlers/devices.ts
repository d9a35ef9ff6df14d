/*
 * Handles the socket events through which the devices of one account share settings, list each
 * other and sign out. A settings change goes to the caller's other devices as a notice, and two
 * kinds of it are sent a second time in another form. Sign-out and listing both start from the
 * devices that the store holds for the account, and the caller's role among them decides whom it
 * may sign out. The listing gives each device an id made for the viewer, and sign-out resolves the
 * id it is given within the caller's account.
 */
import { z } from "zod";
import { EScoketEvents } from "@/wire/enums";
import { numberFrom } from "@/wire/fields";
import * as field from "../../http/fields";
import { optional } from "../../http/fields";
import { recordIn } from "../../input";
import { refuse } from "../../refusal";
import { idFor, namedDevice } from "../../security/deviceHandle";
import { endSession, unlinkDevice } from "../../security/sessions";
import type { DeviceRef } from "../../store/devices";
import { dateText } from "../../time";
import type { Hub } from "../hub";
import { type Router, WHILE_LEAVING } from "../line/router";
import {
  accountChannel,
  namedNotice,
  repeatOnOwnDevices,
  vouchedPrivacy,
} from "../messages/messages";
import { otherDevicesOf } from "../post/gate";

/** The app applies these two settings only under other names than those it sends them by. */
function settingUpdateIn(content: string) {
  const { type, purgeMessage = "", selfDestruct } = recordIn(content);
  if (type === "purgeMessage") return { type: "emitPurgeMessage", data: purgeMessage };
  if (type !== "selfDestruct") return null;
  // With a duration set, the data is an object; with none, or an empty one, it is an empty string,
  // so receivers must expect both shapes.
  const data = selfDestruct
    ? { durationId: selfDestruct, durationSeconds: numberFrom(selfDestruct) }
    : "";
  return { type: "emitSelfDestruct", data };
}

/** A copy of the account's settings goes on as they are, and not as one device had them. */
function vouchedContent(hub: Hub, account: string, content: string): string {
  const change = recordIn(content);
  if (change.type !== "chatPrivacyUpdate") return content;
  const data = vouchedPrivacy(hub, account, recordIn(change.data).data);
  // The settings are nested as JSON text inside JSON text, so the inner object is turned into a
  // string first, matching the shape that was read above.
  return JSON.stringify({ ...change, data: JSON.stringify({ data }) });
}

/** What has changed, the account's other devices ask for: of several changes only the last word counts. */
export function sayRecordChanged({ store, post }: Hub, { account, udid }: DeviceRef): void {
  const notice = {
    event: EScoketEvents.UPDATE_USER_SETTING,
    payload: { type: "recordChanged" },
    sender: account,
    conversationId: accountChannel(account),
    topic: "recordChanged",
  };
  for (const device of store.devices.holding(account)) {
    // The device that made the change is skipped, since it already has it.
    if (device.udid !== udid) post.sendOnce(device, notice);
  }
}

export function deviceHandlers(router: Router, hub: Hub): void {
  const { store, post } = hub;

  router.on(
    EScoketEvents.SYNC_USER_SETTINGS,
    z.object({ content: z.string().min(1) }),
    ({ content }, caller) => {
      const notice = namedNotice(hub, caller.account, EScoketEvents.SYNC_USER_SETTINGS, {
        content: vouchedContent(hub, caller.account, content),
      });
      post.notify(otherDevicesOf(caller), notice);
      // Reading the content as it was sent is enough here: only privacy updates are rewritten
      // above, and those yield null.
      const update = settingUpdateIn(content);
      if (update) repeatOnOwnDevices(hub, caller, update);
    },
  );

  router.on(
    "logoutUser",
    z.object({
      deviceUdid: field.textOrNumber().pipe(field.deviceId),
      isPrimary: optional(field.flag),
    }),
    ({ deviceUdid, isPrimary }, caller) => {
      const named = namedDevice(store, caller.account, deviceUdid);
      const devices = store.devices.holding(caller.account);
      const isInCharge = devices.some(
        ({ udid, role }) => udid === caller.udid && role === "primary",
      );
      // A device may always name itself; naming another takes the primary role.
      if (named.udid !== caller.udid && !isInCharge) refuse("not_allowed");
      // The primary device takes the linked ones along, and then signs itself out over HTTP.
      const takesAllAlong = isInCharge && isPrimary;
      // If a primary with two linked devices names itself and sets `isPrimary`, both linked ones
      // are unlinked and its own session stays. Without the flag, only its own session ends.
      for (const device of devices) {
        const isNamed = device.udid === named.udid;
        if (device.role === "linked" && (isNamed || takesAllAlong)) unlinkDevice(hub, device);
        else if (isNamed && !takesAllAlong) endSession(hub, device);
      }
    },
    WHILE_LEAVING,
  );

  router.on("getUserDevices", z.unknown(), (_, caller) => {
    const devices = store.devices.holding(caller.account);
    // A caller no longer among the account's devices is refused, as the ids below can't be made
    // without a viewer.
    const viewer = devices.find(({ udid }) => udid === caller.udid) ?? refuse("not_allowed");
    return devices.map(({ udid, role, connected, lastSeen, details }) => {
      const isPrimary = role === "primary";
      const seen = dateText(connected ? Date.now() : lastSeen);
      // The stored details come first, so that the computed fields win over any of the same name.
      return { ...details, deviceUdid: idFor(viewer, udid), isPrimary, lastSeen: seen };
    });
  });
}

import { z } from "zod";
import * as field from "../../http/fields";
import { optional } from "../../http/fields";
import { refuse } from "../../refusal";
import { namedDevice } from "../../security/deviceHandle";
import { settleMove } from "../../security/secondStep";
import {
  endSession,
  forgetDevice,
  hasReturnedSince,
  isToErase,
  unlinkDevice,
} from "../../security/sessions";
import { type DeviceRef, isLinked } from "../../store/devices";
import type { Workplace } from "../family";
import { WHILE_SIGNING_IN } from "./account";
import { needsWords } from "./lastBackup";
import { present, presentUnlessNew, provePresent, provePresentUnlessNew } from "./proofs";

export function deviceRoutes(workplace: Workplace): void {
  const { main, shared, store, settings, limiter, pushService, events } = workplace;
  const roleOf = (device: DeviceRef) => store.devices.find(device)?.role;

  function requirePrimary(caller: DeviceRef): void {
    if (roleOf(caller) !== "primary") refuse("not_allowed");
  }

  // Which device is the primary one is settled by signing in; these only describe the caller's.
  main.user(
    "POST users/pmdevice",
    field.deviceDetails,
    (details, caller) => store.devices.describe(caller, details),
    WHILE_SIGNING_IN,
  );

  main.user(
    "POST users/updatedevice",
    field.deviceDetails.extend({
      ...presentUnlessNew.shape,
      deviceToken: optional(field.text(4096)),
    }),
    async ({ deviceToken, CurrentPassword, CurrentPin, ...details }, caller) => {
      store.devices.describe(caller, details);
      if (!deviceToken || pushService.isRegistered(caller, deviceToken)) return;
      // Whoever has stolen a token would go on hearing who writes once that has ended, and the owner's phone nothing.
      await provePresentUnlessNew(workplace, caller, { CurrentPassword, CurrentPin });
      pushService.register(caller, deviceToken);
    },
    WHILE_SIGNING_IN,
  );

  main.user(
    "POST users/device",
    field.deviceDetails.extend({ ...present.shape, deviceUdid: field.deviceId }),
    async ({ deviceUdid, CurrentPassword, CurrentPin, ...details }, caller) => {
      const { account } = caller;
      const device = namedDevice(store, account, deviceUdid);
      if (device.udid === caller.udid) refuse("not_possible");
      await provePresent(workplace, caller, { CurrentPassword, CurrentPin });
      requirePrimary(caller);
      limiter.spend("newLinkedDevices", account);
      const others = store.devices.linkedTo(account).filter(({ udid }) => udid !== device.udid);
      // A phone links one device at a time, so an earlier one that never signed in won't any more.
      const abandoned = others.filter(({ linkingSince }) => linkingSince !== null);
      for (const device of abandoned) unlinkDevice(workplace, device);
      if (others.length - abandoned.length >= settings.linkedDeviceLimit) return "device-limit";
      const answer = isLinked(store.devices.find(device)) ? "linked-before" : "";
      store.transaction(() => {
        // An earlier sign-out may wait in the device's inbox. A linked device that only signed out
        // still has its chats, and needs what it has missed.
        const isNew = roleOf(device) !== "linked";
        if (isNew) store.devices.emptyBox(device);
        store.devices.beginLink(device, caller);
        // The phone sends it only what is stored there, and may still be taking in what has waited.
        if (isNew) store.devices.shareBox(caller, device);
        store.devices.setSecondStepPending(device, false);
        store.devices.describe(device, details);
      });
      events.emit("deviceRegistered", { account, udid: deviceUdid });
      return answer;
    },
  );

  main.user("POST users/rmdevice", z.object({ Key: field.deviceId }), ({ Key }, caller) => {
    const device = namedDevice(store, caller.account, Key);
    if (device.udid !== caller.udid) requirePrimary(caller);
    if (roleOf(device) === "primary") refuse("not_possible");
    if (roleOf(device) === "linked") unlinkDevice(workplace, device);
  });

  // The others lost their rights when this device took over. They are told only now, because
  // only now is it known whether the old one is to erase its data.
  shared.user(
    "POST device/changedevice",
    presentUnlessNew.extend({
      deviceUDID: field.deviceId,
      clearData: optional(field.flag),
      isAllStored: optional(field.flag),
    }),
    async ({ deviceUDID, clearData, isAllStored, ...proof }, caller) => {
      const toErase = clearData ? deviceUDID : "";
      const storedAt = isAllStored ? Date.now() : 0;
      const answer = (keepsChats: boolean) => ({
        keepsChats,
        needsWords: needsWords(workplace, caller),
      });
      // The mailed code may come so late that the order has lapsed.
      if (caller.standing === "secondStep") {
        store.devices.defer(caller, { toErase, storedAt });
        return answer(true);
      }
      if (clearData) await provePresentUnlessNew(workplace, caller, proof);
      requirePrimary(caller);
      const tellReplaced = store.transaction(() => settleMove(workplace, caller, toErase));
      tellReplaced();
      const former = namedDevice(store, caller.account, deviceUDID);
      return answer(roleOf(former) === "replaced" && !isToErase(store, former));
    },
    WHILE_SIGNING_IN,
  );

  shared.user(
    "POST device/checkDeviceChange",
    field.nothing,
    (_, caller) => (roleOf(caller) === "replaced" ? { clearData: isToErase(store, caller) } : ""),
    { also: ["secondStep", "moved"] },
  );

  // A phone that was signed out before its owner had it erased has no session in which it could be told.
  main.device(
    "POST users/erasures",
    z.object({
      accounts: z.array(field.userNumber).max(100),
      /** By account. Earlier releases don't say. */
      servedAt: z.record(z.string(), z.number()).default({}),
      isDone: optional(field.flag),
    }),
    ({ accounts, servedAt, isDone }, { udid }) => {
      const devices = accounts.map((account) => ({ account, udid }));
      const ordered = devices.filter((device) => isToErase(store, device));
      const isVoid = (device: DeviceRef) =>
        hasReturnedSince(store, device, servedAt[device.account]);
      const [over, due] = [ordered.filter(isVoid), ordered.filter((device) => !isVoid(device))];
      for (const device of isDone ? ordered : over) forgetDevice(workplace, device);
      return due.map(({ account }) => account);
    },
  );

  main.user("POST users/used", field.nothing, (_, caller) => store.devices.noteUse(caller));

  // Also for accounts that are signed out there: their chats may be due to erase themselves.
  main.device(
    "POST users/lastuse",
    z.object({ userNumber: field.userNumber }),
    ({ userNumber: account }, { udid }) => store.devices.find({ account, udid })?.usedAt ?? 0,
  );

  // Nobody tells a device at which the account is signed out. Null where this one has nothing to do with it.
  main.device(
    "POST users/retention",
    z.object({ userNumber: field.userNumber }),
    ({ userNumber: account }, { udid }) => {
      const { profile } =
        (store.devices.find({ account, udid }) && store.accounts.findOpen(account)) ?? {};
      if (!profile) return null;
      const { isPurge, purge, isSelfDestruct, selfDestruct } = profile;
      return { isPurge, purge, isSelfDestruct, selfDestruct };
    },
  );

  shared.user(
    "POST device/deleteDeviceChange",
    field.nothing,
    (_, caller) => {
      if (roleOf(caller) !== "replaced") return;
      // One that keeps the chats goes on asking by which rules they are to go.
      if (isToErase(store, caller)) forgetDevice(workplace, caller);
      else endSession(workplace, caller);
    },
    { also: ["moved"] },
  );
}

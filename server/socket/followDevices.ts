import { MOVE_AHEAD } from "@/wire/socket/moving";
import type { DeviceRef } from "../store/devices";
import { SECOND } from "../time";
import {
  checkSession,
  dismiss,
  greetAgain,
  hasLostAccount,
  sendDeviceChange,
  turnAway,
} from "./connecting/lifecycle";
import { announceHiding } from "./connecting/presence";
import { sayUnlinked } from "./connecting/unlinking";
import { sayRecordChanged } from "./handlers/devices";
import { shareKey, tellOfContact } from "./handlers/friends";
import { type Hub, inTurn } from "./hub";
import { takeLeave } from "./leaving";
import type { Connection } from "./line/connections";
import type { Sender } from "./post/gate";

/** Most phones do, after a sign-in, and then speak for themselves. */
const CONNECTS_WITHIN = 3 * SECOND;

/**
 * A phone tells the friends of its key as it connects. While its person is asked about a backup, or that
 * comes back, it doesn't, and nothing that they write with the last key can be read there.
 */
function tellOfKey(hub: Hub, device: Sender): void {
  if (hub.connections.servedOn(device).length > 0) return;
  hub.errands.run(device, "Telling of a new key", () => shareKey(hub, device));
}

/** Passes on what has happened to a device over HTTP. */
export function followDevices(hub: Hub): void {
  const { events, connections, turns } = hub;
  const forEachSocket = (work: (connection: Connection) => void) => (device: DeviceRef) => {
    for (const connection of connections.ofDevice(device)) {
      inTurn(hub, connection, () => work(connection));
    }
  };

  events.on("standingsChanged", ({ account }) => {
    takeLeave(hub, account);
    for (const connection of connections.ofAccount(account)) inTurn(hub, connection, checkSession);
  });
  events.on("accountTaken", ({ account }) => {
    for (const connection of connections.ofAccount(account)) {
      inTurn(hub, connection, () => {
        if (hasLostAccount(hub, connection)) turnAway(hub, connection);
      });
    }
  });
  events.on("moveAhead", ({ onEnd, ...device }) =>
    turns.run("Asking for a last backup", () => {
      // Any before it is a dead one that hasn't timed out.
      const newest = connections.servedOn(device).at(-1);
      if (!newest) return onEnd(false);
      const { socket, codec } = newest;
      socket.emit(MOVE_AHEAD, codec.wrap(null), (isAllStored: unknown) =>
        onEnd(isAllStored === true),
      );
      socket.once("disconnect", () => onEnd(false));
    }),
  );
  events.on("deviceMoved", hub.pushes.onDeviceMoved);
  events.on(
    "deviceMoved",
    forEachSocket(
      (connection) => checkSession(hub, connection) && sendDeviceChange(hub, connection),
    ),
  );
  events.on(
    "secondStepPassed",
    forEachSocket((connection) => greetAgain(hub, connection)),
  );
  events.on("deviceUnlinked", (device) =>
    turns.run("Unlinking a device", () => sayUnlinked(hub, device)),
  );
  events.on("recordChanged", (device) =>
    turns.run("Telling of a changed setting", () => sayRecordChanged(hub, device)),
  );
  const changing = new Set<string>();
  events.on("keyChanged", (device) => {
    const { account } = device;
    // Of several keys only the last one counts.
    if (changing.has(account)) return;
    changing.add(account);
    setTimeout(() => {
      changing.delete(account);
      tellOfKey(hub, device);
    }, CONNECTS_WITHIN).unref();
  });
  events.on("befriended", ({ other, ...caller }) =>
    turns.run("Telling of a new contact", () => tellOfContact(hub, caller, other)),
  );
  // The phone says so too, unless it never heard that the change was made.
  events.on("hidingChanged", (caller) =>
    turns.run("Telling who hides", () => announceHiding(hub, caller)),
  );
  // No `INVALID_TOKEN` here: the app would answer it by signing in again.
  events.on(
    "sessionEnded",
    forEachSocket((connection) => dismiss(hub, connection)),
  );
}

import type { Server as HttpServer } from "node:http";
import type { Socket } from "socket.io";
import { z } from "zod";
import { watchForJumps } from "@/wire/clockJumps";
import { isOn } from "@/wire/json";
import { SOCKET_PATH } from "@/wire/socket/auth";
import { LARGE_AHEAD, LARGEST_FRAME } from "@/wire/socket/line";
import type { Context } from "../context";
import * as field from "../http/fields";
import type { DeviceRef } from "../store/devices";
import { MINUTE, SECOND } from "../time";
import type { Steps } from "./backlog";
import { createCodec } from "./codec";
import type { Connection } from "./connections";
import { serveConnectionTest } from "./connectionTest";
import { serveEvents } from "./events";
import type { Sender } from "./gate";
import { leaveOnClosing } from "./groups/wiping";
import { createHandlers } from "./handlers";
import { sayRecordChanged } from "./handlers/devices";
import { shareKey } from "./handlers/friends";
import { createHub, type Hub, inTurn } from "./hub";
import { createLanes } from "./lanes";
import { arrive, catchUp, checkSession, dismiss, seeOff, sendDeviceChange } from "./lifecycle";
import { createLines, type Line } from "./lines";
import { serveLinking } from "./linking";
import { announceHiding } from "./presence";
import { dropHalfLinked, sayUnlinked } from "./unlinking";

/** Only a last resort, since a ping may be stuck behind a backlog: `lines.ts` finds the dead. */
const PING_PATIENCE = MINUTE;
const HANDSHAKE_WITHIN = 15 * SECOND;
/** In which a phone that polls says in a request of its own that it hangs up. */
const FAREWELL = 2 * SECOND;
/** Most phones do, after a sign-in, and then speak for themselves. */
const CONNECTS_WITHIN = 3 * SECOND;
/** A socket that only listens has its token checked this often; one that speaks, at each event. */
const CHECK_TOKENS_EVERY = MINUTE;

const handshake = z.object({
  token: field.text().catch(""),
  userNumber: field.userNumber.catch(""),
  deviceUdid: field.textOrNumber().catch(""),
  isNewUserLoggedIn: z.unknown().optional().transform(isOn),
  heldEntries: z.string().nullable().catch(null),
});

async function connectionOn(socket: Socket, line: Line): Promise<Connection> {
  const { token, userNumber, deviceUdid, isNewUserLoggedIn, heldEntries } = handshake.parse(
    socket.handshake.auth,
  );
  return {
    socket,
    token,
    line,
    address: line.address,
    account: userNumber,
    udid: deviceUdid,
    standing: null,
    wasServed: false,
    isFreshSignIn: isNewUserLoggedIn,
    heldEntries: heldEntries === null ? null : new Set(heldEntries.split(",")),
    friendsSentAt: 0,
    codec: await createCodec(userNumber),
    watched: new Set(),
    held: null,
    unheard: new Map(),
  };
}

/**
 * A phone tells the friends of its key as it connects. While its person is asked about a backup, or that
 * comes back, it doesn't, and nothing that they write with the last key can be read there.
 */
function tellOfKey(hub: Hub, device: Sender): void {
  if (hub.connections.servedOn(device).length > 0) return;
  let steps: Steps | undefined;
  const goOn = () =>
    hub.turns.take({
      work() {
        steps ??= shareKey(hub, device);
        if (!steps.next().done) hub.turns.afterCommit(goOn);
      },
      onFailure: (error) => hub.settings.reportFault("Telling of a new key", error),
    });
  goOn();
}

/** Passes on what has happened to a device over HTTP. */
function followDevices(hub: Hub): void {
  const { events, connections, store } = hub;
  const forEachSocket = (work: (connection: Connection) => void) => (device: DeviceRef) => {
    for (const connection of connections.ofDevice(device)) {
      inTurn(hub, connection, () => work(connection));
    }
  };

  events.on("standingsChanged", ({ account }) => {
    if (store.accounts.find(account)?.state === "closed") leaveOnClosing(hub, [account]);
    for (const connection of connections.ofAccount(account)) inTurn(hub, connection, checkSession);
  });
  events.on("deviceMoved", hub.pushes.onDeviceMoved);
  events.on(
    "deviceMoved",
    forEachSocket(
      (connection) => checkSession(hub, connection) && sendDeviceChange(hub, connection),
    ),
  );
  events.on(
    "secondStepPassed",
    forEachSocket((connection) => {
      if (checkSession(hub, connection) && connection.standing === "full") catchUp(hub, connection);
    }),
  );
  events.on("deviceUnlinked", (device) =>
    hub.turns.take({
      work: () => sayUnlinked(hub, device),
      onFailure: (error) => hub.settings.reportFault("Unlinking a device", error),
    }),
  );
  events.on("recordChanged", (device) =>
    hub.turns.take({
      work: () => sayRecordChanged(hub, device),
      onFailure: (error) => hub.settings.reportFault("Telling of a changed setting", error),
    }),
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
  // The phone says so too, unless it never heard that the change was made.
  events.on("hidingChanged", (caller) =>
    hub.turns.take({
      work: () => announceHiding(hub, caller),
      onFailure: (error) => hub.settings.reportFault("Telling who hides", error),
    }),
  );
  // No `INVALID_TOKEN` here: the app would answer it by signing in again.
  events.on(
    "sessionEnded",
    forEachSocket((connection) => dismiss(hub, connection)),
  );
}

/** Serves the app's real-time socket on `server`, and gives the way to stop. */
export function serveSockets(server: HttpServer, context: Context) {
  const hub = createHub(context);
  const router = createHandlers(hub);
  const lines = createLines(hub);
  const lanes = createLanes(hub);
  const io = lines.serve(server, {
    path: SOCKET_PATH,
    maxHttpBufferSize: LARGEST_FRAME,
    pingTimeout: PING_PATIENCE,
    connectTimeout: HANDSHAKE_WITHIN,
  });
  const connectionTest = serveConnectionTest(server, lines);
  const linking = serveLinking(server, context, lines);

  // Everybody gets in: turned away here, the app would knock with the same token for ever.
  io.use((socket, next) => {
    const line = lines.under(socket);
    if (!line) return next(new Error("The line has closed"));
    connectionOn(socket, line).then((connection) => {
      socket.data = connection;
      next();
    }, next);
  });
  io.on("connection", (socket) => {
    const connection: Connection = socket.data;
    connection.line.onLargeAhead = (bytes) => socket.emit(LARGE_AHEAD, bytes);
    inTurn(hub, connection, arrive);
    serveEvents(hub, lanes, router, connection);
    socket.on("disconnect", (reason) => {
      const isLeaving = reason === "client namespace disconnect";
      if (isLeaving) setTimeout(() => socket.conn.close(), FAREWELL).unref();
      else socket.conn.close();
      lanes.forget(connection);
      seeOff(hub, connection);
    });
  });
  followDevices(hub);
  leaveOnClosing(hub);
  const clock = watchForJumps();
  const watchman = setInterval(() => {
    // Phones ask for the time as they connect, and date what they write by it.
    if (clock.hasJumped()) {
      clock.trust();
      for (const { socket } of hub.connections.all()) socket.conn.close();
    }
    for (const connection of hub.connections.all()) inTurn(hub, connection, checkSession);
    hub.turns.take({
      work: () => dropHalfLinked(hub),
      onFailure: (error) => hub.settings.reportFault("Looking for links that broke off", error),
    });
  }, CHECK_TOKENS_EVERY);

  function close(): void {
    clearInterval(watchman);
    lines.stop();
    hub.turns.stop();
    // Closing the transports, not the sockets, tells clients that reconnecting is worth it.
    io.engine.close();
    connectionTest.close();
    linking.close();
  }
  return { events: router.list(), close };
}

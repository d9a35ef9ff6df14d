import type { Server as HttpServer } from "node:http";
import type { Socket } from "socket.io";
import { z } from "zod";
import { watchForJumps } from "@/wire/clockJumps";
import { isOn, recordFrom } from "@/wire/json";
import { SOCKET_PATH } from "@/wire/socket/auth";
import { LARGE_AHEAD, LARGEST_FRAME } from "@/wire/socket/line";
import type { Context } from "../context";
import { leaveToDeletions } from "../disk";
import * as field from "../http/fields";
import { GREETING } from "../security/workLine";
import { MINUTE, SECOND } from "../time";
import { FIRST_PAGE } from "./connecting/backlog";
import { arrive, checkSession, greetAgain, seeOff } from "./connecting/lifecycle";
import { dropHalfLinked } from "./connecting/unlinking";
import { serveEvents } from "./events";
import { followExpiry } from "./expiredFiles";
import { followDevices } from "./followDevices";
import { createHandlers } from "./handlers";
import { createHub, inTurn } from "./hub";
import { takeLeave } from "./leaving";
import { createCodec } from "./line/codec";
import type { Connection } from "./line/connections";
import { serveConnectionTest } from "./line/connectionTest";
import { createLines, type Line } from "./line/lines";
import { serveLinking } from "./line/linking";
import { sendOfficialPosts } from "./messages/officialPosts";

/** Only a last resort, since a ping may be stuck behind the largest frame on the slowest line: `line/lines.ts` finds the dead. */
const PING_PATIENCE = 5 * MINUTE;
/** Thousands who come back at once wait for their greetings. */
const HANDSHAKE_WITHIN = MINUTE;
/** The time in which a phone that polls says, in a request of its own, that it hangs up. */
const FAREWELL = 2 * SECOND;
/** A socket that only listens has its token checked this often; one that speaks, at each event. */
const CHECK_TOKENS_EVERY = MINUTE;
const TIDY_EVERY = SECOND;
/** Thousands may come or go at once, and everybody waits meanwhile. */
const SAVED_AT_ONCE = 500;

const handshake = z.object({
  token: field.text().catch(""),
  userNumber: field.userNumber.catch(""),
  deviceUdid: field.textOrNumber().catch(""),
  isNewUserLoggedIn: z.unknown().optional().transform(isOn),
  heldEntries: z.string().nullable().catch(null),
  heldConfiguration: z.string().catch(""),
});

function connectionOn(socket: Socket, line: Line): Connection {
  const { token, userNumber, deviceUdid, isNewUserLoggedIn, heldEntries, heldConfiguration } =
    handshake.parse(recordFrom(socket.handshake.auth));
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
    heldConfiguration,
    friendsSentAt: 0,
    codec: createCodec(userNumber),
    watched: new Set(),
    pageBytes: FIRST_PAGE,
    held: null,
    left: null,
    isBehind: false,
    missed: new Set(),
    unheard: new Map(),
    unheardCheckedAt: 0,
  };
}

/** Serves the app's real-time socket on `server`, and gives the way to stop. */
export function serveSockets(server: HttpServer, context: Context) {
  const hub = createHub(context);
  const router = createHandlers(hub);
  let letIn = 0;
  const turnToGreet = (network: string) =>
    new Promise<void>((onEnd) => {
      const path = [network, `${letIn++}`, GREETING];
      hub.turns.take({ what: GREETING, path, work() {}, onFailure() {}, onEnd });
    });
  const lines = createLines(hub, turnToGreet);
  const io = lines.serve(server, {
    path: SOCKET_PATH,
    maxHttpBufferSize: LARGEST_FRAME,
    pingTimeout: PING_PATIENCE,
    connectTimeout: HANDSHAKE_WITHIN,
  });
  const connectionTest = serveConnectionTest(server, lines);
  const linking = serveLinking(server, context, lines);

  // Everybody gets in: turned away here, the app would knock with the same token for ever.
  io.use(async (socket, next) => {
    await lines.turnToEnter(lines.under(socket)?.address ?? "");
    const line = lines.under(socket);
    if (!line) return next(new Error("The line has closed"));
    socket.data = connectionOn(socket, line);
    next();
  });
  io.on("connection", (socket) => {
    const connection: Connection = socket.data;
    connection.line.onLargeAhead = (bytes) => socket.emit(LARGE_AHEAD, bytes);
    connection.line.onTaken = () => {
      if (connection.isBehind && !connection.held) inTurn(hub, connection, greetAgain);
    };
    inTurn(hub, connection, arrive);
    serveEvents(hub, router, connection);
    socket.on("disconnect", (reason) => {
      const isLeaving = reason === "client namespace disconnect";
      if (isLeaving) setTimeout(() => socket.conn.close(), FAREWELL).unref();
      else socket.conn.close();
      hub.lanes.forget(connection, () => seeOff(hub, connection));
    });
  });
  followDevices(hub);
  followExpiry(hub);
  for (const account of context.store.farewells.owed()) takeLeave(hub, account);
  const clock = watchForJumps();
  const watchman = setInterval(() => {
    // Phones ask for the time as they connect, and date what they write by it.
    if (clock.hasJumped()) {
      clock.trust();
      for (const { socket } of hub.connections.all()) socket.conn.close();
    }
    for (const connection of hub.connections.all()) inTurn(hub, connection, checkSession);
    hub.turns.run("Looking for links that broke off", () => dropHalfLinked(hub));
  }, CHECK_TOKENS_EVERY);

  const { absences, devices, groups } = context.store;
  const chores = {
    "Noting that we are here": absences.stay,
    "Writing down who is here": () => devices.savePresence(SAVED_AT_ONCE),
    "Leaving the last of the disk to deletions": () => leaveToDeletions(context.store),
    "Emptying what devices have lost": devices.emptyNext,
    "Forgetting who had left closed groups": groups.forgetLeavers,
  };
  const tidying = setInterval(() => {
    for (const [what, work] of Object.entries(chores)) {
      // Chores fail on a full disk, and are tried again at the next interval.
      hub.turns.take({ what, work, onFailure() {} });
    }
  }, TIDY_EVERY);

  const stopPosting = sendOfficialPosts(hub);
  const catchingUp = setTimeout(hub.pushes.tellUntold, MINUTE).unref();

  function close(): void {
    clearInterval(watchman);
    clearInterval(tidying);
    clearTimeout(catchingUp);
    stopPosting();
    try {
      context.store.transaction(hub.pushes.noteUntold);
    } catch {
      // On a full disk, all that is lost are some notifications.
    }
    lines.stop();
    hub.turns.stop();
    // Closing the transports, not the sockets, tells clients that reconnecting is worth it.
    io.engine.close();
    connectionTest.close();
    linking.close();
  }
  return { events: router.list(), close };
}

import type { Server as HttpServer } from "node:http";
import { Server, type Socket } from "socket.io";
import { z } from "zod";
import { EScoketEvents } from "@/wire/enums";
import { isOn } from "@/wire/json";
import { SOCKET_PATH } from "@/wire/socket/auth";
import type { Context } from "../context";
import * as field from "../http/fields";
import { Refusal } from "../refusal";
import type { Claim } from "../security/guard";
import { MINUTE } from "../time";
import { createCodec } from "./codec";
import type { Connection } from "./connections";
import { createHandlers } from "./handlers";
import { createHub, type Hub, inTurn } from "./hub";
import { arrive, catchUp, checkSession, dismiss, leave, sendDeviceChange } from "./lifecycle";
import type { Router } from "./router";

/** Room for an album's previews, or for the deletes that follow a long absence. */
const LARGEST_EVENT = 8 * 1024 * 1024;
/** A socket that only listens has its token checked this often; one that speaks, at each event. */
const CHECK_TOKENS_EVERY = MINUTE;

const SERVER_FAILED = { statusCode: "server_failed", message: "The server failed." };

const isDiskFault = (error: unknown) =>
  error instanceof Error && "code" in error && /^SQLITE_(FULL|IOERR|BUSY)/.test(String(error.code));

const handshake = z.object({
  token: field.text().catch(""),
  userNumber: field.userNumber.catch(""),
  deviceUdid: field.textOrNumber().catch(""),
  isNewUserLoggedIn: z.unknown().optional().transform(isOn),
});

async function connectionOn(hub: Hub, socket: Socket): Promise<Connection> {
  const { token, userNumber, deviceUdid, isNewUserLoggedIn } = handshake.parse(
    socket.handshake.auth,
  );
  return {
    socket,
    token,
    address: hub.addressOf(socket.request),
    account: userNumber,
    udid: deviceUdid,
    standing: null,
    wasServed: false,
    isFreshSignIn: isNewUserLoggedIn,
    codec: await createCodec(userNumber),
    watched: new Set(),
    held: null,
  };
}

function serveEvents(hub: Hub, router: Router, connection: Connection): void {
  connection.socket.onAny((name: unknown, ...args: unknown[]) => {
    const event = String(name);
    const callback = typeof args.at(-1) === "function" ? args.pop() : undefined;
    const acknowledge = (reply: unknown) => typeof callback === "function" && callback(reply);
    hub.turns.take({
      work() {
        if (!checkSession(hub, connection)) return;
        const reply = router.serve(event, connection.codec.unwrap(args[0]), connection);
        hub.turns.afterCommit(() => acknowledge(reply));
      },
      onFailure(error) {
        if (!(error instanceof Refusal)) hub.logFailure(JSON.stringify(event.slice(0, 50)), error);
        // Any answer ends the app's retries, and a disk that failed may work again.
        if (isDiskFault(error)) {
          connection.socket.conn.close();
          return;
        }
        const data = error instanceof Refusal ? error.data : SERVER_FAILED;
        acknowledge(router.refusesInWords(event) ? data.message : { status: "error", data });
      },
    });
  });
}

/** Passes on what has happened to a device over HTTP. */
function followDevices(hub: Hub): void {
  const { events, connections, store, post } = hub;
  const forEachSocket = (work: (connection: Connection) => void) => (device: Claim) => {
    for (const connection of connections.ofDevice(device)) {
      inTurn(hub, connection, () => work(connection));
    }
  };

  events.on("standingsChanged", ({ account }) => {
    for (const connection of connections.ofAccount(account)) inTurn(hub, connection, checkSession);
  });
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
  // No `INVALID_TOKEN` here: the app would answer it by signing in again.
  events.on(
    "sessionEnded",
    forEachSocket((connection) => {
      const { account, udid, standing } = connection;
      const isUnlinked = standing === "full" && !store.devices.find(account, udid);
      if (isUnlinked) post.send(connection, EScoketEvents.LOGOUTUSER, { deviceUdid: udid });
      dismiss(hub, connection);
    }),
  );
}

/** Serves the app's real-time socket on `server`, and gives the way to stop. */
export function serveSockets(server: HttpServer, context: Context): () => void {
  const hub = createHub(context);
  const router = createHandlers(hub);
  let isOpen = true;
  const io = new Server(server, {
    path: SOCKET_PATH,
    serveClient: false,
    cors: { origin: "*" },
    maxHttpBufferSize: LARGEST_EVENT,
    // The port listens a moment longer than we serve, and apps reconnect at once.
    allowRequest: (_request, decide) => decide(null, isOpen),
  });

  // Everybody gets in: turned away here, the app would knock with the same token for ever.
  io.use((socket, next) => {
    connectionOn(hub, socket).then((connection) => {
      socket.data = connection;
      next();
    }, next);
  });
  io.on("connection", (socket) => {
    const connection: Connection = socket.data;
    inTurn(hub, connection, arrive);
    serveEvents(hub, router, connection);
    socket.on("disconnect", () => inTurn(hub, connection, leave));
  });
  followDevices(hub);
  const watchman = setInterval(() => {
    for (const connection of hub.connections.all()) inTurn(hub, connection, checkSession);
  }, CHECK_TOKENS_EVERY);

  return () => {
    isOpen = false;
    clearInterval(watchman);
    hub.turns.stop();
    // Closing the transports, not the sockets, tells clients that reconnecting is worth it.
    io.engine.close();
  };
}

import type { Server as HttpServer } from "node:http";
import type { Socket } from "socket.io";
import { z } from "zod";
import {
  DEVICE_SCANNED,
  LINKING_PATH,
  LINKING_SIGNALS,
  LINKING_TOKEN,
} from "@/wire/socket/linking";
import type { Context } from "../../context";
import { inputOf } from "../../input";
import { Refusal, refuse } from "../../refusal";
import type { DeviceRef } from "../../store/devices";
import { MINUTE } from "../../time";
import type { createLines } from "./lines";

/** The longest transfer. */
const RELAY_LIFE = 15 * MINUTE;
const LARGEST_SIGNAL = 8 * 1024;

const signal = z.looseObject({ to: z.string() });
/** The phone registers the device by the id in this introduction. */
const introduction = z.looseObject({ deviceUdid: z.string() });

type Handler = (payload: z.infer<typeof signal>) => void;

/**
 * Lets two devices that sign in nowhere find each other, once one has read the other's code. No token
 * ever proves good here, so the lines let through no more than one pairing needs. They get a relay once an
 * account's phone has registered one of them, which it does over HTTP: strangers get none. Codes can't be guessed, so
 * nobody counts the scans: anybody would spend those of his neighbours.
 */
export function serveLinking(
  server: HttpServer,
  { relay, events }: Context,
  lines: ReturnType<typeof createLines>,
): { close(): void } {
  /** The other device of each pairing, to be found from either of the two. */
  const partners = new Map<Socket, Socket>();
  const introducedAs = new WeakMap<Socket, string>();
  const io = lines.serve(server, { path: LINKING_PATH, maxHttpBufferSize: LARGEST_SIGNAL });

  function join(scanner: Socket, code: string): void {
    const waiting = io.of("/").sockets.get(code);
    if (waiting && partners.get(scanner) === waiting) return;
    const isTaken = [scanner, waiting].some((socket) => socket && partners.has(socket));
    if (!waiting || waiting === scanner || isTaken) refuse("not_found");
    partners.set(scanner, waiting).set(waiting, scanner);
  }

  /** Before the phone hears that the device is registered, since it connects to it then. */
  function nameRelay({ account, udid }: DeviceRef): void {
    const iceServers = relay.serversFor(account, RELAY_LIFE);
    for (const [socket, partner] of partners) {
      if (introducedAs.get(socket) !== udid) continue;
      for (const side of [socket, partner]) side.emit(LINKING_TOKEN, { token: { iceServers } });
    }
  }
  events.on("deviceRegistered", nameRelay);

  io.on("connection", (socket) => {
    const passOn =
      (event: string): Handler =>
      (payload) => {
        const partner = partners.get(socket);
        if (partner?.id !== payload.to) refuse("not_allowed");
        const { deviceUdid } = introduction.safeParse(payload).data ?? {};
        if (deviceUdid) introducedAs.set(socket, deviceUdid);
        partner?.emit(event, { ...payload, from: socket.id });
      };
    function serve(event: string, handle: Handler): void {
      socket.on(event, (payload: unknown, acknowledge?: unknown) => {
        const answer = typeof acknowledge === "function" ? acknowledge : () => {};
        try {
          handle(inputOf(signal, payload));
          answer({ status: "ok" });
        } catch (error) {
          if (!(error instanceof Refusal)) throw error;
          answer({ status: "error", data: error.data });
        }
      });
    }

    for (const event of LINKING_SIGNALS) serve(event, passOn(event));
    serve(DEVICE_SCANNED, (payload) => {
      join(socket, payload.to);
      passOn(DEVICE_SCANNED)(payload);
    });
    socket.on("disconnect", () => {
      const partner = partners.get(socket);
      partners.delete(socket);
      if (partner) partners.delete(partner);
      partner?.disconnect();
    });
  });

  return {
    close() {
      events.off("deviceRegistered", nameRelay);
      io.engine.close();
    },
  };
}

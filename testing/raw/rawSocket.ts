import { randomUUID } from "node:crypto";
import { createCodec } from "@server/socket/line/codec";
import type { Store } from "@server/store";
import { io, type ManagerOptions } from "socket.io-client";
import { createChatID } from "@/wire/chatId";
import { recordFrom } from "@/wire/json";
import { SOCKET_PATH } from "@/wire/socket/auth";
import { LARGE_AHEAD, LINE_TEST } from "@/wire/socket/line";
import { isPresenceEvent } from "@/wire/socket/presence";

/** Only a hang may end a test, not a busy machine. */
export const PATIENCE = 120_000;

export interface Credentials {
  number: string;
  udid: string;
  token: string;
}

export interface Heard {
  event: string;
  payload: unknown;
}

/** A device that speaks the socket's protocol itself, for what the app would never send. */
export async function openRawSocket(
  { url }: { url: string },
  { number, udid, token }: Credentials,
  handshake: object = {},
  options: Partial<ManagerOptions> = {},
) {
  const codec = createCodec(number);
  const auth = { token, userNumber: number, deviceUdid: udid, ...handshake };
  const socket = io(url, {
    path: SOCKET_PATH,
    auth,
    transports: ["websocket"],
    reconnection: false,
    forceNew: true,
    ...options,
  });
  const heard: Heard[] = [];
  let unanswered: (() => void)[] | undefined;
  socket.on(LINE_TEST, (_: unknown, answer: () => void) => unanswered?.push(answer) ?? answer());
  socket.onAny((event: string, argument: unknown) => {
    if (event === LINE_TEST || event === LARGE_AHEAD) return;
    heard.push({ event, payload: isPresenceEvent(event) ? argument : codec.unwrap(argument) });
  });
  await new Promise((resolve, reject) => {
    socket
      .once("connect", () => resolve(undefined))
      .once("connect_error", reject)
      .once("disconnect", (reason) => reject(new Error(reason)));
  });

  const askBare = (event: string, argument: unknown): Promise<unknown> =>
    socket.timeout(PATIENCE).emitWithAck(event, argument);
  const ask = (event: string, payload?: unknown) => askBare(event, codec.wrap(payload));
  const payloadsOf = (name: string) =>
    heard.filter((it) => it.event === name).map((it) => it.payload);
  const settle = () => ask("UPDATE_SENT_STATUS");
  const hasLastList = () =>
    payloadsOf("GET_ALL_GROUP_MESSAGES").some((page) => recordFrom(page).hasMore === false);

  return {
    socket,
    heard,
    ask,
    askBare,
    tell: (event: string, payload?: unknown) => void socket.emit(event, codec.wrap(payload)),
    payloadsOf,
    /** Resolves once everything that the server has sent so far is in `heard`. */
    settle,
    /**
     * Resolves once the device has been handed all that waited for it. The server does so in turns of their own, the
     * more of them the busier it is, and answers questions in between. Who may ask nothing is handed nothing.
     */
    async greeted(): Promise<void> {
      const isServed = async () =>
        recordFrom(await ask("GET_REMEMBERED_MESSGES_COUNT", { userNumbers: [] })).status !==
        "error";
      while (!hasLastList() && (await isServed()));
      await settle();
    },
    /** Resolves once the server has read all that was sent, whether or not it has dealt with it. */
    testLine: () => socket.timeout(PATIENCE).emitWithAck(LINE_TEST),
    /** Seems to be on a line that brings nothing, until what it returns is called. */
    lag() {
      const held: (() => void)[] = [];
      unanswered = held;
      return () => {
        unanswered = undefined;
        for (const answer of held) answer();
      };
    },
    /** Takes nothing off the line, though it can still speak, until what it returns is called. */
    stopReading() {
      const { ws } = socket.io.engine.transport as unknown as {
        ws: { pause(): void; resume(): void };
      };
      ws.pause();
      return () => ws.resume();
    },
    close: () => void socket.close(),
  };
}

export type RawSocket = Awaited<ReturnType<typeof openRawSocket>>;

/** Signs the account in on one more device. */
export function addDevice(store: Store, number: string, role: "primary" | "linked"): Credentials {
  const device = { account: number, udid: randomUUID() };
  store.devices.setRole(device, role);
  store.devices.setSignedIn(device, true);
  return { number, udid: device.udid, token: store.tokens.issue({ kind: "user", ...device }) };
}

/** A `chatConfig` payload as the app builds it. */
export function rawEnvelope(
  from: string,
  to: string,
  fields: { created: string; [name: string]: unknown },
) {
  const conversationId = createChatID(from, to);
  const { created } = fields;
  const message = {
    conversationId,
    content: "sealed",
    id: created,
    time: created,
    type: "text",
    messageType: "normal",
    user: from,
    ...fields,
  };
  return { type: "create", to, from, id: created, conversationId, message };
}

import { createKeyedQueue } from "@/core/async/serial";
import { within } from "@/core/async/within";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { UnreachableError } from "@/wire/expected";
import { recordFrom } from "@/wire/json";
import { SOCKET_PATH, type SocketAuth } from "@/wire/socket/auth";
import { LARGE_AHEAD, LARGEST_FRAME, LINE_TEST } from "@/wire/socket/line";
import { isPresenceEvent } from "@/wire/socket/presence";
import { watchPulse } from "./pulse";
import { reasonOf, sayIfOverLimit, TOO_LARGE } from "./refusals";
import { createTransportCodec } from "./transportCodec";

/** What a frame holds beside its event: its kind, its number and a few brackets. */
const FRAME_OVERHEAD = 100;
/**
 * For a phone that polls since WebSockets are blocked. A request on a dead line holds one of the few
 * connections that a browser allows, and without this for good.
 */
const LONGEST_POLL_MS = 30_000;
/**
 * Some proxies swallow WebSockets without an error, and the client would try nothing else. A tunnel looks the
 * same, so polling doesn't stay for good, nor once its own line has broken: a slow one would break again and again.
 */
const POLLS_FIRST_FOR_MS = 10 * 60_000;

let pollsFirst: (() => boolean) | undefined;

export class SocketDownError extends UnreachableError {
  override readonly name = "SocketDownError";
  constructor(message = "There is no connection to the server") {
    super(message);
  }
}

/** Exactly one of the two is called. */
export interface Receipt {
  onReply(reply: unknown): void;
  /** No reply will come. The server may or may not have had the event. */
  onLost(error: unknown): void;
}

/** Acknowledges an event, which the server awaits for `MOVE_AHEAD` alone. */
export type Answer = (reply?: unknown) => void;

export interface LinkListener {
  onConnect(): void;
  onEvent(eventName: string, payload: unknown, answer?: Answer): void;
  /**
   * The connection failed or ended, and not by `close`. It follows the last event. `isGoodbye`: the server has
   * hung up in good order, as it does when it stops.
   */
  onDrop(reason: string, isGoodbye: boolean): void;
}

/** One connection of one account, used once. Events and replies keep their order in each direction. */
export interface Link {
  readonly account: string;
  isOpen(): boolean;
  open(auth: SocketAuth, listener: LinkListener): void;
  send(eventName: string, data: unknown, receipt?: Receipt): void;
  /** Without the transport envelope. */
  sendBare(eventName: string, data: unknown, receipt?: Receipt): void;
  close(): void;
}

/** A broken line ends without the closing words of a WebSocket. */
const isCleanEnd = (details: unknown) => recordFrom(recordFrom(details).context).wasClean === true;

/** Ciphers run side by side and finish in any order; their results are used in the order given. */
function createOrderedLane() {
  const inTurn = createKeyedQueue();
  return <T>(preparing: Promise<T>, use: (prepared: T) => void): Promise<void> => {
    // The task's turn may be a while off, and a failure is reported then.
    preparing.catch(() => {});
    return inTurn("lane", async () => {
      // Isn't waited for: whatever `use` begins may wait for a reply, which comes by this very lane.
      use(await preparing);
    });
  };
}

export async function createLink(account: string): Promise<Link> {
  const [{ io }, codec] = await Promise.all([
    import("socket.io-client"),
    createTransportCodec(account),
  ]);
  const socket = io(globalState.apiUrls.socket, {
    path: SOCKET_PATH,
    transports: pollsFirst?.() ? ["polling", "websocket"] : ["websocket", "polling"],
    tryAllTransports: true,
    requestTimeout: LONGEST_POLL_MS,
    // Every connection needs a fresh token and handshake, so the owner reconnects, not the client.
    reconnection: false,
    autoConnect: false,
    forceNew: true,
  });
  const outward = createOrderedLane();
  const inward = createOrderedLane();
  const unanswered = new Set<Receipt>();
  /** The sizes of the events that have left and aren't acknowledged, oldest first. */
  const owed = new Set<{ bytes: number }>();
  let pulse: ReturnType<typeof watchPulse> | undefined;
  let isClosed = false;

  function emit(eventName: string, argument: unknown, onReply: (reply: unknown) => void): void {
    const debt = { bytes: JSON.stringify([eventName, argument]).length + FRAME_OVERHEAD };
    // For an event this large the server would hang up, and every new connection would send it again.
    if (debt.bytes > LARGEST_FRAME) {
      onReply(TOO_LARGE);
      return;
    }
    owed.add(debt);
    socket.emit(eventName, argument, (reply: unknown) => {
      owed.delete(debt);
      onReply(reply);
    });
  }

  /** Behind the events that came before it, which may still be in the cipher. */
  function handOn({ onReply }: Receipt, reply: unknown, eventName: string): void {
    inBackground(`Taking the reply to ${eventName}`, inward(Promise.resolve(reply), onReply));
  }

  function transmit(eventName: string, argument: Promise<unknown>, receipt?: Receipt): void {
    if (receipt) unanswered.add(receipt);
    const sent = outward(argument, (prepared) => {
      if (!socket.connected) throw new SocketDownError();
      emit(eventName, prepared, (reply) => {
        if (receipt && unanswered.delete(receipt)) handOn(receipt, reply, eventName);
        sayIfOverLimit(reply);
      });
    });
    sent.catch((error: unknown) => {
      if (receipt && unanswered.delete(receipt)) receipt.onLost(error);
    });
  }

  function loseUnanswered(): void {
    const lost = [...unanswered];
    unanswered.clear();
    for (const receipt of lost) receipt.onLost(new SocketDownError("The connection ended"));
  }

  /** The library leaves an unanswered handshake open, and a browser holds every later one behind it. */
  function hangUp(): void {
    const { engine } = socket.io;
    const isOpening = engine?.readyState === "opening";
    socket.off().offAny().disconnect();
    if (isOpening) engine.transport.close();
  }

  function receive(what: string, payload: Promise<unknown>, use: (payload: unknown) => void): void {
    inBackground(
      `Receiving ${what}`,
      inward(payload, (value) => {
        if (!isClosed) use(value);
      }),
    );
  }

  return {
    account,
    isOpen: () => socket.connected,

    open(auth, { onConnect, onEvent, onDrop }) {
      const drop = (reason: string, details?: unknown) => {
        pollsFirst = undefined;
        pulse?.stop();
        loseUnanswered();
        receive("the end of the connection", Promise.resolve(), () =>
          onDrop(reason, isCleanEnd(details)),
        );
      };
      socket.auth = auth;
      socket.on("connect", onConnect);
      socket.on("connect_error", (error) => drop(reasonOf(error)));
      socket.on("disconnect", drop);
      socket.onAny((eventName: string, argument: unknown, answer?: Answer) => {
        if (eventName === LINE_TEST) return answer?.();
        if (eventName === LARGE_AHEAD) return pulse?.expect(Number(argument) || 0);
        const payload = isPresenceEvent(eventName)
          ? Promise.resolve(argument)
          : codec.decode(argument);
        receive(eventName, payload, (value) => onEvent(eventName, value, answer));
      });
      socket.connect();

      pulse = watchPulse({
        oldestOwed: () => owed.values().next().value?.bytes,
        test: () => socket.connected && socket.emit(LINE_TEST, () => {}),
        onDead() {
          const { readyState, transport } = socket.io.engine;
          const isSwallowed = readyState === "opening" && transport.name === "websocket";
          hangUp();
          drop("the line is dead");
          if (isSwallowed) pollsFirst = within(POLLS_FIRST_FOR_MS);
        },
      });
      socket.io.engine.on("packet", pulse.heard).on("packetCreate", pulse.spoke);
    },

    send: (eventName, data, receipt) => transmit(eventName, codec.encode(data), receipt),
    sendBare: (eventName, data, receipt) => transmit(eventName, Promise.resolve(data), receipt),

    close() {
      isClosed = true;
      pulse?.stop();
      hangUp();
      loseUnanswered();
    },
  };
}

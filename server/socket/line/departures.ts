/** What waits to leave on a line. Those from whom it comes take turns, so behind a flood nobody's words wait for long. */
import type { Socket } from "socket.io";

export interface Parcel {
  sender: string;
  /** What is said in one chat leaves in its order. */
  chat: string;
  bytes: number;
  /** Nothing that was said before may come after it, nor the other way round. */
  keepsPlace: boolean;
  leave(): void;
}

/** In bytes. So much is on its way at once, and nobody overtakes that: more on a line that is quick to answer. */
const WINDOW = { first: 64 * 1024, least: 32 * 1024, most: 1024 * 1024 };
const ASK_EVERY = 16 * 1024;
/** In milliseconds. An answer that takes so much longer than the fastest has waited behind what was on its way. */
const WAITED = 100;

/**
 * Every app answers a `ping` at once with a `pong`, as the socket's protocol has it. What was sent ahead of a ping that is
 * answered has arrived.
 */
export function createDepartures(wire: Socket["conn"]) {
  const chats = new Map<string, Parcel[]>();
  /** What each has been given since nothing waited. */
  const given = new Map<string, number>();
  /** The questions that have yet to be answered, each with how much was sent ahead of it, and who waits for that. */
  const asked: { upTo: number; at: number; goOn?: () => void }[] = [];
  let [sent, askedUpTo, arrived, waiting, window] = [0, 0, 0, 0, WINDOW.first];
  let fastest = Number.POSITIVE_INFINITY;

  const ask: () => void = Reflect.get(wire, "sendPacket").bind(wire, "ping");
  const totalOf = ({ sender, bytes }: Parcel) => (given.get(sender) ?? 0) + bytes;
  /** Whoever has been given least goes first. */
  const rankOf = ([first]: readonly Parcel[]) => (first ? totalOf(first) : 0);

  function letGo(parcel: Parcel): void {
    given.set(parcel.sender, totalOf(parcel));
    waiting -= parcel.bytes;
    sent += parcel.bytes;
    parcel.leave();
    if (sent - askedUpTo >= ASK_EVERY) ask();
  }

  function takeNext(): Parcel | undefined {
    let next: Parcel[] = [];
    let rank = Number.POSITIVE_INFINITY;
    for (const chat of chats.values()) {
      const rankOfChat = rankOf(chat);
      if (rankOfChat < rank) [next, rank] = [chat, rankOfChat];
    }
    const parcel = next.shift();
    if (parcel && next.length === 0) chats.delete(parcel.chat);
    return parcel;
  }

  function letSomeGo(): void {
    while (chats.size > 0 && sent - arrived < window) {
      const next = takeNext();
      if (next) letGo(next);
    }
    if (chats.size === 0) given.clear();
  }

  /** Chat by chat: thousands may have written, and looking for the next each time would take seconds. */
  function letAllGo(): void {
    const parcels = [...chats.values()].sort((one, other) => rankOf(one) - rankOf(other)).flat();
    chats.clear();
    for (const parcel of parcels) letGo(parcel);
    given.clear();
  }

  wire.on("packetCreate", ({ type }) => {
    if (type !== "ping") return;
    asked.push({ upTo: sent, at: performance.now() });
    askedUpTo = sent;
  });

  return {
    /** To be called at each `pong`. False when nothing was asked. */
    hearAnswer(): boolean {
      const answered = asked.shift();
      if (!answered) return false;
      const { upTo, at, goOn } = answered;
      arrived = upTo;
      goOn?.();
      const took = performance.now() - at;
      fastest = Math.min(fastest, took);
      if (chats.size === 0) return true;
      window += took - fastest < WAITED ? ASK_EVERY : -ASK_EVERY;
      window = Math.min(WINDOW.most, Math.max(WINDOW.least, window));
      letSomeGo();
      return true;
    },

    /** In bytes. */
    waiting: () => waiting,

    add(parcel: Parcel): void {
      if (parcel.keepsPlace) letAllGo();
      const others = chats.get(parcel.chat);
      if (others) others.push(parcel);
      else chats.set(parcel.chat, [parcel]);
      waiting += parcel.bytes;
      if (parcel.keepsPlace) letAllGo();
      else letSomeGo();
    },

    letAllGo,

    /** Calls `goOn` once all that was sent so far has arrived, and never if the line dies. */
    afterArrival(goOn: () => void): void {
      ask();
      Object.assign(asked.at(-1) ?? {}, { goOn });
    },

    /** What its owner changes in a chat himself is answered behind all that others did there before. */
    letChatGo(name: string): void {
      const parcels = chats.get(name) ?? [];
      chats.delete(name);
      for (const parcel of parcels) letGo(parcel);
    },

    /** For a device that is given nothing any more. */
    forget(): void {
      chats.clear();
      given.clear();
      waiting = 0;
    },
  };
}

export type Departures = ReturnType<typeof createDepartures>;

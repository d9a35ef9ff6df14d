/** What waits to leave on a line. Those from whom it comes take turns, so behind a flood nobody's words wait for long. */
import type { Socket } from "socket.io";
import type { ItemName } from "../../store/inbox";
import { createTakers, type Origin } from "./takers";

export interface Parcel {
  /** From whom it comes. */
  from(): Origin;
  /** What is said in one chat leaves in its order. Empty for what concerns the account as a whole. */
  chat: string;
  bytes: number;
  /** It belongs to no chat. It may take away what others have said in any, and so leaves behind all that was there before it. */
  followsAll?: boolean;
  /** Its name in the inbox, if it waits there too. */
  item?: ItemName | undefined;
  /** For what no greeting brings again: whether it still matters. If not, it doesn't leave any more. */
  isCurrent?: () => boolean;
  /** False when there is nothing left of it. */
  leave(): boolean;
  /** For what the store has too: lets go of it, and reads it again to leave. */
  shelve?: (() => void) | undefined;
}

interface Waiting extends Omit<Parcel, "from"> {
  from: Origin;
  place: number;
}

/** In bytes. So much is on its way at once, and nobody overtakes that: more on a line that is quick to answer. */
const WINDOW = { first: 64 * 1024, least: 32 * 1024, most: 1024 * 1024 };
const ASK_EVERY = 16 * 1024;
/** In milliseconds. An answer that takes so much longer than the fastest has waited behind what was on its way. */
const WAITED = 100;
/** In bytes, what the memory holds of a message that is read again to leave. */
const SHELVED = 1024;

const memoryOf = ({ shelve, bytes }: Pick<Parcel, "shelve" | "bytes">) =>
  shelve ? SHELVED : bytes;

/**
 * Every app answers a `ping` at once with a `pong`, as the socket's protocol has it. What was sent ahead of a ping that is
 * answered has arrived.
 */
export function createDepartures(wire: Socket["conn"]) {
  const chats = new Map<string, Waiting[]>();
  const takers = createTakers<Waiting>();
  /** The questions that have yet to be answered, each with how much was sent ahead of it, and who waits for that. */
  const asked: { upTo: number; at: number; goOn?: () => void }[] = [];
  let [sent, askedUpTo, arrived, window] = [0, 0, 0, WINDOW.first];
  /** In bytes, of the memory that it takes. A greeting brings the words again, but not what is said in calls. */
  const waiting = { words: 0, inCalls: 0 };
  let places = 0;
  let fastest = Number.POSITIVE_INFINITY;

  const ask: () => void = Reflect.get(wire, "sendPacket").bind(wire, "ping");

  function send({
    bytes,
    leave,
    isCurrent,
  }: Pick<Parcel, "bytes" | "leave" | "isCurrent">): boolean {
    if (isCurrent?.() === false || !leave()) return false;
    sent += bytes;
    if (sent - askedUpTo >= ASK_EVERY) ask();
    return true;
  }

  function count(parcel: Waiting, sign: 1 | -1): void {
    waiting[parcel.isCurrent ? "inCalls" : "words"] += sign * memoryOf(parcel);
  }

  /** Changes what waits in a chat, and with it perhaps what comes first there. */
  function change(chat: string, by: (parcels: Waiting[]) => void): void {
    const parcels = chats.get(chat) ?? [];
    const [before] = parcels;
    by(parcels);
    const [first] = parcels;
    if (first) chats.set(chat, parcels);
    else chats.delete(chat);
    if (first !== before) takers.replace(before, first?.followsAll ? undefined : first);
  }

  function keep(parcel: Waiting): void {
    count(parcel, 1);
    change(parcel.chat, (parcels) => parcels.push(parcel));
  }

  function letGo(parcel: Waiting): boolean {
    count(parcel, -1);
    return send(parcel);
  }

  const isOldest = ({ place }: Waiting) =>
    [...chats.values()].every(([first]) => !first || first.place >= place);

  function findNext(): Waiting | undefined {
    const [ofAccount] = chats.get("") ?? [];
    return ofAccount?.followsAll && isOldest(ofAccount) ? ofAccount : takers.next();
  }

  const isFull = () => sent - arrived >= window;

  /** For a device that is given nothing any more. */
  function forget(): void {
    chats.clear();
    takers.forget();
    Object.assign(waiting, { words: 0, inCalls: 0 });
  }

  function letSomeGo(): void {
    for (let next = findNext(); next && !isFull(); next = findNext()) {
      const { chat } = next;
      try {
        if (letGo(next)) takers.noteGiven(next);
      } finally {
        // Also what couldn't be read again, or all else would wait behind it.
        change(chat, (parcels) => parcels.shift());
      }
    }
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
      const isQuick = took - fastest < WAITED;
      // What else was sent, such as a backlog, fills the line too. Only what waits shows that it could take more.
      if (isQuick && chats.size === 0) return true;
      window += isQuick ? ASK_EVERY : -ASK_EVERY;
      window = Math.min(WINDOW.most, Math.max(WINDOW.least, window));
      letSomeGo();
      return true;
    },

    ask,

    /** In milliseconds, of the fastest answer so far. */
    roundTrip: () => (Number.isFinite(fastest) ? fastest : 0),

    /** Whether something was sent of which nobody has said yet that it arrived. */
    isAsking: () => asked.length > 0,

    waiting: waiting as Readonly<typeof waiting>,

    /** Whether something written at that time is among it. */
    hasWaiting: (created: string) =>
      [...chats.values()].some((parcels) => parcels.some(({ item }) => item?.created === created)),

    hasWaitingIn: (chat: string) => chats.has(chat),

    add(parcel: Parcel): void {
      // Something waits only while the line is full.
      if (!isFull()) {
        send(parcel);
        return;
      }
      parcel.shelve?.();
      keep({ ...parcel, from: parcel.from(), place: places++ });
    },

    /** Calls `goOn` once all that was sent so far has arrived, and never if the line dies. */
    afterArrival(goOn: () => void): void {
      ask();
      Object.assign(asked.at(-1) ?? {}, { goOn });
    },

    /** To be called when a call no longer rings or is over. What was said in it may not matter any more. */
    dropPast(call: string): void {
      change(call, (parcels) => {
        for (const past of parcels.filter(({ isCurrent }) => isCurrent?.() === false)) {
          parcels.splice(parcels.indexOf(past), 1);
          count(past, -1);
        }
      });
    },

    forget,

    /**
     * For a device that is greeted, which brings all but what is said in calls once more. One that is behind is greeted at its
     * next answer, so it is asked.
     */
    leaveToGreeting(): void {
      if (asked.length === 0) ask();
      const left = [...chats.values()].flat().filter(({ isCurrent }) => isCurrent?.());
      forget();
      for (const parcel of left) keep(parcel);
    },
  };
}

export type Departures = ReturnType<typeof createDepartures>;

/**
 * Each account's events queue here for their turns. Whoever sends too fast is made to wait, never
 * refused: a refusal would lose the event, or let the next one overtake it.
 */
import { createFairQueue } from "../../security/fairQueue";
import type { Limiter } from "../../security/limiter";
import type { Connection } from "../line/connections";
import type { Errands } from "./errands";
import type { Turn, Turns } from "./turns";

/** Past this an account's line is cut, and the app sends again what wasn't acknowledged. */
const MOST_WAITING_BYTES = 8 * 1024 * 1024;
/** For all accounts of a network together. One that has next to nothing waiting isn't cut for its neighbours. */
const MOST_IN_NETWORK = 4 * MOST_WAITING_BYTES;
const NEVER_MUCH = 64 * 1024;
/** What keeping even an empty event costs. */
const LEAST_BYTES = 1024;
/** Of all events that come without a good token: thousands of sockets may bring some at the same moment. */
const UNTRUSTED_AT_ONCE = 32;
/** An event counts once more for each of these. */
const BYTES_PER_COUNT = 4096;
/** Of one account, if they are short: its answers leave together, which costs less than one by one. */
const TURNS_IN_A_ROW = 4;
/** Of what an account has said, so much is still served after its phone has left. That may not be back for hours. */
const LAST_WORDS = 32;
const LOOK_AGAIN_AFTER = 250;

/** Work that concerns thousands gives true while something of it is left, and goes on in another turn. */
export interface LaneTurn extends Omit<Turn, "work" | "path"> {
  work(): boolean;
}

interface Waiting {
  connection: Connection;
  bytes: number;
  turn: LaneTurn;
  /** Called once it has had its first turn. */
  onServed?: (() => void) | undefined;
}

interface Lane {
  name: string;
  waiting: Waiting[];
  bytes: number;
  /** How many it has had since it was last empty. */
  turns: number;
  /** The event that is in turn. The next one follows once it is served. */
  inTurn?: Waiting | undefined;
  pause?: NodeJS.Timeout | undefined;
}

/** What is patient waits in a lane of its own, so that the account's other events pass it. */
const nameOf = (account: string, isPatient = false) => (isPatient ? `${account} patient` : account);

const emptyLane = (name: string): Lane => ({ name, waiting: [], bytes: 0, turns: 0 });

export function createLanes(limiter: Limiter, turns: Turns, errands: Errands) {
  const lanes = new Map<string, Lane>();
  const untrusted = createFairQueue(UNTRUSTED_AT_ONCE);
  const byNetwork = new Map<string, number>();

  function hold(lane: Lane, { line }: Connection, bytes: number): void {
    const { network } = line;
    const total = (byNetwork.get(network) ?? 0) + bytes;
    lane.bytes += bytes;
    line.unserved += bytes;
    if (total > 0) byNetwork.set(network, total);
    else byNetwork.delete(network);
  }

  const isFull = ({ bytes }: Lane, { network }: Connection["line"]) =>
    bytes > MOST_WAITING_BYTES ||
    (bytes > NEVER_MUCH && (byNetwork.get(network) ?? 0) > MOST_IN_NETWORK);

  const mayGo = ({ account }: Connection) =>
    limiter.hasLeft("events", account) &&
    limiter.hasLeft("workMs", account) &&
    !errands.hasMany(account);

  function takeTurn(lane: Lane, next: Waiting, isNext = false): void {
    const { account, line } = next.connection;
    let goesOn = false;
    let isOver = false;
    function end(): void {
      if (isOver) return;
      isOver = true;
      lane.inTurn = undefined;
      advance(lane);
    }
    turns.take({
      what: next.turn.what,
      isNext,
      path: [line.network, lane.name, next.turn.what],
      isPatient: next.turn.isPatient,
      work() {
        try {
          goesOn = next.turn.work();
        } finally {
          // The account's next event may still have its turn in the same commit.
          if (!goesOn) end();
        }
      },
      onTook: (ms) => limiter.count("workMs", account, ms),
      onFailure(error) {
        goesOn = false;
        next.turn.onFailure(error);
      },
      onEnd() {
        next.onServed?.();
        next.onServed = undefined;
        if (goesOn) takeTurn(lane, next);
        else end();
      },
    });
  }

  function advance(lane: Lane): void {
    if (lane.inTurn || lane.pause) return;
    const [next] = lane.waiting;
    if (!next) {
      lanes.delete(lane.name);
      return;
    }
    if (next.connection.socket.connected && !mayGo(next.connection)) {
      lane.pause = setTimeout(() => {
        lane.pause = undefined;
        advance(lane);
      }, LOOK_AGAIN_AFTER).unref();
      return;
    }
    lane.waiting.shift();
    lane.inTurn = next;
    hold(lane, next.connection, -next.bytes);
    limiter.count("events", next.connection.account, Math.ceil(next.bytes / BYTES_PER_COUNT));
    takeTurn(lane, next, lane.turns++ % TURNS_IN_A_ROW > 0);
  }

  /** Drops what waits there from the connection, but for what is among the next `count`. Gives the last of what goes on. */
  function drop(lane: Lane, connection: Connection, count: number): Waiting | undefined {
    const isOwn = (it: Waiting) => it.connection === connection;
    const next = lane.waiting.slice(0, count);
    const later = lane.waiting.slice(count);
    for (const { bytes } of later.filter(isOwn)) hold(lane, connection, -bytes);
    lane.waiting = [...next, ...later.filter((it) => !isOwn(it))];
    return (lane.inTurn ? [lane.inTurn, ...next] : next).findLast(isOwn);
  }

  /** For a socket whose account is a mere claim so far. Its line lets only a few bytes through. */
  function takeUntrusted(connection: Connection, size: number, turn: LaneTurn): void {
    const { line } = connection;
    let isTrustedNow = false;
    const takeOne = (onEnd: () => void) =>
      turns.take({
        what: turn.what,
        work() {
          isTrustedNow = line.isTrusted;
          while (!isTrustedNow && turn.work());
        },
        onFailure(error) {
          isTrustedNow = false;
          turn.onFailure(error);
        },
        onEnd() {
          if (isTrustedNow) queue.take(connection, size, turn);
          onEnd();
        },
      });
    void untrusted.run([line.network, line.address], () => new Promise<void>(takeOne));
  }

  const queue = {
    take(connection: Connection, size: number, turn: LaneTurn): void {
      const { account, line, socket } = connection;
      if (!line.isTrusted) {
        takeUntrusted(connection, size, turn);
        return;
      }
      if (!socket.connected) return;
      const name = nameOf(account, turn.isPatient);
      const lane = lanes.get(name) ?? emptyLane(name);
      const bytes = Math.max(size, LEAST_BYTES);
      lanes.set(name, lane);
      lane.waiting.push({ connection, bytes, turn });
      hold(lane, connection, bytes);
      // Cutting the line also drops what waits from it.
      if (isFull(lane, line)) line.cut();
      else advance(lane);
    },

    /**
     * For a socket that has closed. Once its last words are served, `then` is called. Nothing else of it was acknowledged, so
     * the app will repeat it.
     */
    forget(connection: Connection, then: () => void): void {
      const patient = lanes.get(nameOf(connection.account, true));
      if (patient) drop(patient, connection, 0);
      const lane = lanes.get(nameOf(connection.account));
      const last = lane && drop(lane, connection, mayGo(connection) ? LAST_WORDS : 0);
      if (last) last.onServed = then;
      else then();
    },
  };
  return queue;
}

export type Lanes = ReturnType<typeof createLanes>;

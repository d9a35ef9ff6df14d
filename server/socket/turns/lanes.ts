/**
 * Each account's events queue here for their turns. Whoever sends too fast is made to wait, never
 * refused: a refusal would lose the event, or let the next one overtake it.
 */
import { createFairQueue } from "../../security/fairQueue";
import type { Limiter } from "../../security/limiter";
import { SECOND } from "../../time";
import type { Connection } from "../line/connections";
import type { Errands } from "./errands";
import { createGivingWay } from "./givingWay";
import { createShares } from "./shares";
import type { Turn, Turns } from "./turns";

/** Of one account in one commit, so that a flood leaves turns to everybody else. */
const TURNS_AT_ONCE = 32;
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
const LOOK_AGAIN_AFTER = 250;
/**
 * Where a network's events have to give way, each also lets pass what comes there so much later, for each millisecond of the
 * processor that its account has lately had. A greeting, which may be one of hundreds, counts as much from the start.
 */
const LETS_PASS_PER_MS = SECOND;
const GREETING_MS = 5;
const MOST_MS = 10;

/** Work that concerns thousands gives true while something of it is left, and goes on in another turn. */
export interface LaneTurn extends Omit<Turn, "work"> {
  work(): boolean;
  isGreeting?: boolean;
}

interface Waiting {
  connection: Connection;
  bytes: number;
  turn: LaneTurn;
}

interface Lane {
  name: string;
  waiting: Waiting[];
  bytes: number;
  inTurn: number;
  /** Events that are in turn and still to be served, oldest first. */
  unserved: Set<Waiting>;
  /** Those of them that had to give way. They wait together, or the later ones would pass the first for nothing. */
  putOff: Waiting[];
  /** Among all who give way. The lane keeps it until something of it is served, also if its phone comes anew meanwhile. */
  place?: number | undefined;
  pause?: NodeJS.Timeout | undefined;
}

/** What is patient waits in a lane of its own, so that the account's other events pass it. */
const nameOf = (account: string, isPatient = false) => (isPatient ? `${account} patient` : account);

const emptyLane = (name: string): Lane => ({
  ...{ name, waiting: [], bytes: 0, inTurn: 0 },
  unserved: new Set(),
  putOff: [],
});

export function createLanes(limiter: Limiter, turns: Turns, errands: Errands) {
  const lanes = new Map<string, Lane>();
  const untrusted = createFairQueue(UNTRUSTED_AT_ONCE);
  const shares = createShares(limiter, turns);
  const givingWay = createGivingWay(turns);
  const byNetwork = new Map<string, number>();

  function hold(lane: Lane, { line: { network } }: Connection, bytes: number): void {
    const total = (byNetwork.get(network) ?? 0) + bytes;
    lane.bytes += bytes;
    if (total > 0) byNetwork.set(network, total);
    else byNetwork.delete(network);
  }

  const isFull = ({ bytes }: Lane, { network }: Connection["line"]) =>
    bytes > MOST_WAITING_BYTES ||
    (bytes > NEVER_MUCH && (byNetwork.get(network) ?? 0) > MOST_IN_NETWORK);

  const mayGo = (connection: Connection) =>
    limiter.hasLeft("events", connection.account) &&
    !errands.hasMany(connection.account) &&
    limiter.hasLeft("workMs", connection.account);

  /** Sending what the work has caused, which follows the commit, is its cost too. */
  function workTimed(next: Waiting): boolean {
    let startedAt = performance.now();
    const charge = () => shares.charge(next, performance.now() - startedAt);
    turns.afterCommit(() => {
      startedAt = performance.now();
    });
    try {
      return next.turn.work();
    } finally {
      charge();
      turns.afterCommit(charge);
    }
  }

  function placeOf({ connection, turn }: Waiting): number {
    const least = turn.isGreeting ? GREETING_MS : 0;
    const had = Math.max(least, limiter.used("workMs", connection.account));
    return performance.now() + Math.min(MOST_MS, had) * LETS_PASS_PER_MS;
  }

  /** What the lane has put off goes on once its account has some of its share left, and then in the order of its network. */
  function awaitPlace(lane: Lane, place: number, connection: Connection): void {
    if (limiter.hasLeft("workMs", connection.account)) {
      givingWay.add(connection.line.network, place, () => {
        for (const next of lane.putOff.splice(0)) takeTurn(lane, next);
      });
    } else setTimeout(() => awaitPlace(lane, place, connection), LOOK_AGAIN_AFTER).unref();
  }

  function giveWay(lane: Lane, next: Waiting): void {
    lane.putOff.push(next);
    if (lane.putOff.length > 1) return;
    lane.place ??= placeOf(next);
    awaitPlace(lane, lane.place, next.connection);
  }

  function takeTurn(lane: Lane, next: Waiting): void {
    let isPutOff = false;
    let goesOn = false;
    turns.take({
      what: next.turn.what,
      isPatient: next.turn.isPatient,
      work() {
        const [oldest] = lane.unserved;
        isPutOff = next !== oldest || shares.mustGiveWay(next);
        if (isPutOff) return;
        try {
          goesOn = workTimed(next);
        } finally {
          // Until it is done it stays the oldest, so that no later event overtakes it.
          if (!goesOn) lane.unserved.delete(next);
        }
      },
      onFailure(error) {
        if (isPutOff) return;
        goesOn = false;
        next.turn.onFailure(error);
      },
      onEnd() {
        givingWay.chooseSoon();
        if (!isPutOff) lane.place = undefined;
        if (isPutOff || goesOn) {
          giveWay(lane, next);
          return;
        }
        lane.unserved.delete(next);
        lane.inTurn -= 1;
        const goOn = () => advance(lane);
        // Behind those that had to let this one pass, or whoever sends on and on would keep them waiting.
        if (lane.waiting.length > 0) queueMicrotask(goOn);
        else goOn();
      },
    });
  }

  function start(lane: Lane, next: Waiting): void {
    const { account, address, line } = next.connection;
    const amount = Math.ceil(next.bytes / BYTES_PER_COUNT);
    hold(lane, next.connection, -next.bytes);
    lane.inTurn += 1;
    lane.unserved.add(next);
    limiter.count("events", account, amount);
    limiter.count("eventsByAddress", address, amount);
    if (givingWay.isAnyoneWaitingIn(line.network)) giveWay(lane, next);
    else takeTurn(lane, next);
  }

  function advance(lane: Lane): void {
    while (!lane.pause && lane.inTurn < TURNS_AT_ONCE) {
      const [next] = lane.waiting;
      // One waiting turn is enough to keep the account's place among those who have had less.
      if (!next || (lane.inTurn > 0 && shares.mustGiveWay(next))) break;
      if (mayGo(next.connection)) {
        lane.waiting.shift();
        start(lane, next);
        continue;
      }
      lane.pause = setTimeout(() => {
        lane.pause = undefined;
        advance(lane);
      }, LOOK_AGAIN_AFTER).unref();
    }
    if (lane.inTurn === 0 && lane.waiting.length === 0) lanes.delete(lane.name);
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

    /** For a socket that has closed. Nothing of it was acknowledged, so the app will repeat it. */
    forget(connection: Connection): void {
      for (const isPatient of [false, true]) {
        const lane = lanes.get(nameOf(connection.account, isPatient));
        if (!lane) continue;
        for (const it of lane.waiting) {
          if (it.connection === connection) hold(lane, connection, -it.bytes);
        }
        lane.waiting = lane.waiting.filter((it) => it.connection !== connection);
      }
    },
  };
  return queue;
}

export type Lanes = ReturnType<typeof createLanes>;

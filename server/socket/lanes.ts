/**
 * Each account's events queue here for their turns. Whoever sends too fast is made to wait, never
 * refused: a refusal would lose the event, or let the next one overtake it.
 */
import type { Steps } from "./backlog";
import type { Connection } from "./connections";
import type { Hub } from "./hub";
import type { Turn } from "./turns";

/** Of one account in one commit, so that a flood leaves room for everybody else. */
const TURNS_AT_ONCE = 32;
/** And only until they have taken this many milliseconds: then all others pass. */
const LONGEST_STRETCH = 20;
/** Past this the line is cut, and the app sends again what wasn't acknowledged. */
const MOST_WAITING_BYTES = 8 * 1024 * 1024;
/** What keeping even an empty event costs. */
const LEAST_BYTES = 512;
/** An event counts once more for each of these, and for each millisecond that it takes. */
const BYTES_PER_COUNT = 4096;
const LOOK_AGAIN_AFTER = 250;

/** Work that concerns thousands gives true while something of it is left, and goes on in another turn. */
export interface LaneTurn extends Omit<Turn, "work"> {
  work(): boolean;
}

/** For a list that may be long. Each item is dealt with whole, and between two of them others may pass. */
export function* inStretches<Item>(items: readonly Item[], work: (item: Item) => void): Steps {
  let startedAt = performance.now();
  for (const item of items) {
    if (performance.now() - startedAt >= LONGEST_STRETCH) {
      yield;
      startedAt = performance.now();
    }
    work(item);
  }
}

interface Waiting {
  connection: Connection;
  bytes: number;
  turn: LaneTurn;
}

interface Lane {
  waiting: Waiting[];
  bytes: number;
  inTurn: number;
  /** Those in turn that are still to be served, oldest first. */
  unserved: Set<Waiting>;
  /** What its events have taken since it last gave way. */
  busyFor: number;
  pause?: NodeJS.Timeout | undefined;
}

const emptyLane = (): Lane => ({
  waiting: [],
  bytes: 0,
  inTurn: 0,
  unserved: new Set(),
  busyFor: 0,
});

export function createLanes({ limiter, turns }: Hub) {
  const lanes = new Map<string, Lane>();

  const mayGo = ({ account, address }: Connection) =>
    limiter.hasLeft("events", account) && limiter.hasLeft("eventsByAddress", address);

  function charge({ account, address }: Connection, amount: number): void {
    if (amount < 1) return;
    limiter.count("events", account, amount);
    limiter.count("eventsByAddress", address, amount);
  }

  /** Sending what the work has caused, which follows the commit, is its cost too. */
  function workTimed(lane: Lane, { connection, turn }: Waiting): boolean {
    let startedAt = performance.now();
    let goesOn = false;
    turns.afterCommit(() => {
      startedAt = performance.now();
    });
    try {
      goesOn = turn.work();
    } finally {
      const took = performance.now() - startedAt;
      lane.busyFor += took;
      charge(connection, Math.floor(took));
    }
    turns.afterCommit(() => charge(connection, Math.floor(performance.now() - startedAt)));
    return goesOn;
  }

  function takeTurn(lane: Lane, next: Waiting): void {
    let isPutOff = false;
    let goesOn = false;
    turns.take({
      work() {
        const [oldest] = lane.unserved;
        isPutOff = lane.busyFor >= LONGEST_STRETCH || next !== oldest;
        if (isPutOff) return;
        try {
          goesOn = workTimed(lane, next);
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
        if (isPutOff || goesOn) {
          // Not before: a long event ends its commit, and all that wait would follow at once.
          lane.busyFor = 0;
          return takeTurn(lane, next);
        }
        lane.unserved.delete(next);
        lane.inTurn -= 1;
        advance(next.connection.account, lane);
      },
    });
  }

  function start(lane: Lane, next: Waiting): void {
    lane.bytes -= next.bytes;
    lane.inTurn += 1;
    lane.unserved.add(next);
    charge(next.connection, Math.ceil(next.bytes / BYTES_PER_COUNT));
    takeTurn(lane, next);
  }

  function advance(account: string, lane: Lane): void {
    while (!lane.pause && lane.inTurn < TURNS_AT_ONCE) {
      const [next] = lane.waiting;
      if (!next) break;
      if (mayGo(next.connection)) {
        lane.waiting.shift();
        start(lane, next);
        continue;
      }
      lane.pause = setTimeout(() => {
        lane.pause = undefined;
        advance(account, lane);
      }, LOOK_AGAIN_AFTER).unref();
    }
    if (lane.inTurn === 0 && lane.waiting.length === 0) lanes.delete(account);
  }

  return {
    take(connection: Connection, size: number, turn: LaneTurn): void {
      const { account, line, socket } = connection;
      // Its account is a mere claim, and its line lets only a few bytes through.
      if (!line.isTrusted) {
        turns.take({
          ...turn,
          work() {
            while (turn.work());
          },
        });
        return;
      }
      if (!socket.connected) return;
      const lane = lanes.get(account) ?? emptyLane();
      const bytes = Math.max(size, LEAST_BYTES);
      if (lane.bytes + bytes > MOST_WAITING_BYTES) {
        line.cut();
        return;
      }
      lanes.set(account, lane);
      lane.waiting.push({ connection, bytes, turn });
      lane.bytes += bytes;
      advance(account, lane);
    },

    /** For a socket that has closed. Nothing of it was acknowledged, so the app will repeat it. */
    forget(connection: Connection): void {
      const lane = lanes.get(connection.account);
      if (!lane) return;
      lane.waiting = lane.waiting.filter((it) => it.connection !== connection);
      lane.bytes = lane.waiting.reduce((sum, { bytes }) => sum + bytes, 0);
    },
  };
}

export type Lanes = ReturnType<typeof createLanes>;

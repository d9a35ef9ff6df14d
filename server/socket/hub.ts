import type { Context } from "../context";
import { GREETING } from "../security/workLine";
import { SECOND } from "../time";
import { type Connection, type Connections, createConnections } from "./line/connections";
import { createKeptFiles, type KeptFiles } from "./post/keptFiles";
import { createLiveCalls, type LiveCalls } from "./post/liveCalls";
import { createPost, type Post } from "./post/post";
import { createPushes, type Pushes } from "./post/pushes";
import { createErrands, type Errands } from "./turns/errands";
import { createLanes, type Lanes } from "./turns/lanes";
import { createTurns, type Turns } from "./turns/turns";

/** What everything on the socket side works with. */
export interface Hub extends Context {
  connections: Connections;
  turns: Turns;
  lanes: Lanes;
  errands: Errands;
  post: Post;
  keptFiles: KeptFiles;
  pushes: Pushes;
  calls: LiveCalls;
  /** A `created` for what the server writes itself: the time, but not the same twice. */
  nextCreated(): string;
}

/**
 * A flood of notices uses up more milliseconds than pass. Without an end to that, everybody's notices
 * would soon be dated hours ahead, so one of its ids may come back after thousands of others.
 */
const MOST_AHEAD = 5 * SECOND;

export function createHub(context: Context): Hub {
  const { store, settings } = context;
  const connections = createConnections();
  const turns = createTurns(store, settings.reportFault);
  const keptFiles = createKeptFiles(context, turns);
  const errands = createErrands(turns, settings.reportFault);
  const post = createPost(context, connections, turns, { keptFiles, errands });
  const pushes = createPushes(context, connections, turns);
  let lastCreated = 0;
  return {
    ...context,
    connections,
    turns,
    lanes: createLanes(context.limiter, turns, errands),
    errands,
    post,
    keptFiles,
    pushes,
    calls: createLiveCalls({ ...context, connections, turns, post, pushes }),
    nextCreated() {
      const now = Date.now();
      const next = Math.max(lastCreated + 1, now);
      lastCreated = next > now + MOST_AHEAD ? now : next;
      return String(lastCreated);
    },
  };
}

const cutUponFailure =
  (hub: Hub, { socket }: Connection) =>
  (error: unknown) => {
    hub.settings.reportFault("Serving a connection", error);
    socket.conn.close();
  };

/** When the server's own work for a socket fails, a new connection starts it afresh. */
export function inTurn(
  hub: Hub,
  connection: Connection,
  work: (hub: Hub, it: Connection) => void,
): void {
  hub.turns.take({
    what: work.name,
    work: () => work(hub, connection),
    onFailure: cutUponFailure(hub, connection),
  });
}

/** Like `inTurn`, for work that may take long: it waits among the account's events, and counts as one of them. */
export function inLane(hub: Hub, connection: Connection, work: () => void): void {
  hub.lanes.take(connection, 0, {
    what: GREETING,
    work() {
      work();
      return false;
    },
    onFailure: cutUponFailure(hub, connection),
  });
}

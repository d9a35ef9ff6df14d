import type { Context } from "../context";
import { type Connections, createConnections } from "./connections";
import { createPost, type Post } from "./post";
import { createTurns, type Turns } from "./turns";

/** What everything on the socket side works with. */
export interface Hub extends Context {
  connections: Connections;
  turns: Turns;
  post: Post;
  /** A `created` for what the server writes itself: the time, but never the same twice. */
  nextCreated(): string;
  logFailure(what: string, error: unknown): void;
}

export function createHub(context: Context): Hub {
  const { store, settings } = context;
  const logFailure = (what: string, error: unknown) =>
    settings.log(`${what} failed: ${error instanceof Error ? error.stack : error}`);
  const connections = createConnections();
  const turns = createTurns(store, (error) => logFailure("Sending to a socket", error));
  let lastCreated = 0;
  return {
    ...context,
    connections,
    turns,
    post: createPost(store, connections, turns),
    logFailure,
    nextCreated() {
      lastCreated = Math.max(lastCreated + 1, Date.now());
      return String(lastCreated);
    },
  };
}

import { subscribe } from "node:diagnostics_channel";

interface Sent {
  request: object;
  socket: object;
}

interface Failed {
  request: object;
  error: object;
}

const DONE = Symbol.for("fetch repeats what a browser would");

/**
 * A connection that is kept for the next request may have ended unnoticed. So a browser sends a request again, whatever
 * its method, if the connection had served before and breaks ahead of the answer. Node's `fetch` fails there. To be
 * called before each test file, and done once for a process.
 */
export function fetchAsBrowsersDo(): void {
  if (Reflect.has(globalThis, DONE)) return;
  Reflect.set(globalThis, DONE, true);
  const connections = new WeakSet<object>();
  const onKeptOnes = new WeakSet<object>();
  const causes = new WeakSet<object>();
  subscribe("undici:client:sendHeaders", (message) => {
    const { request, socket } = message as Sent;
    if (connections.has(socket)) onKeptOnes.add(request);
    connections.add(socket);
  });
  subscribe("undici:request:error", (message) => {
    const { request, error } = message as Failed;
    if (onKeptOnes.has(request)) causes.add(error);
  });

  const { fetch } = globalThis;
  globalThis.fetch = async function send(input, init) {
    try {
      return await fetch(input, init);
    } catch (error) {
      const { cause } = error as Error;
      if (cause instanceof Object && causes.has(cause)) return send(input, init);
      throw error;
    }
  };
}

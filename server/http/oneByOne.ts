import type { RequestListener, Server } from "node:http";
import type { Socket } from "node:net";

/** Browsers and proxies wait for an answer before they ask again on the same connection. */
const MOST_WAITING = 16;

/**
 * Answers the requests of a connection one after the other. Node begins all of them at once: whoever
 * asked on and on without reading would fill the memory, and what was begun would outlast his line.
 * Call this once all else listens to `server`: sockets take their requests before the routes do.
 */
export function answerOneByOne(server: Server): void {
  const listeners = server.listeners("request") as RequestListener[];
  /** The requests that wait, for each connection on which another is being answered. */
  const waiting = new WeakMap<Socket, (() => void)[]>();

  server.removeAllListeners("request");
  server.on("request", (request, response) => {
    const { socket } = request;
    function next(): void {
      const following = socket.destroyed ? undefined : waiting.get(socket)?.shift();
      if (following) following();
      else waiting.delete(socket);
    }
    function begin(): void {
      response.once("close", next);
      for (const listen of listeners) listen(request, response);
    }

    const line = waiting.get(socket);
    if (!line) {
      waiting.set(socket, []);
      begin();
    } else if (line.length < MOST_WAITING) line.push(begin);
    else socket.destroy();
  });
}

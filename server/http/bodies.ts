/** What requests bring. A slow one may take an hour, but one that hardly sends holds room that others need. */
import type { IncomingMessage } from "node:http";
import { countedFor } from "../security/address";
import { SECOND } from "../time";

/** In each stretch a body has to bring this much, which the worst of lines does. */
const STRETCH = 30 * SECOND;
const LEAST_BYTES = 4096;

const hasBody = ({ headers }: IncomingMessage) =>
  Boolean(headers["transfer-encoding"]) || Number(headers["content-length"] ?? 0) > 0;

/** Cuts the line of a body that has stopped. */
export function hurry(request: IncomingMessage): void {
  if (!hasBody(request)) return;
  const { socket } = request;
  let before = socket.bytesRead;
  const looks = setInterval(() => {
    const brought = socket.bytesRead - before;
    before = socket.bytesRead;
    if (request.complete) clearInterval(looks);
    // While bytes lie here unread, the delay is ours and not the sender's.
    else if (brought < LEAST_BYTES && request.readableLength === 0) socket.destroy();
  }, STRETCH);
  request.once("close", () => clearInterval(looks));
}

interface Body {
  address: string;
  request: IncomingMessage;
  /** The bytes that the connection had brought when this body began. */
  before: number;
  release(): void;
}

const brought = ({ request, before }: Body) => request.socket.bytesRead - before;

/** Bodies that may still be on their way, by address and by network. */
export function createBodies() {
  const byName = new Map<string, Set<Body>>();

  function forget(address: string, body: Body): void {
    for (const [name] of countedFor(address)) {
      const bodies = byName.get(name);
      if (bodies?.delete(body) && bodies.size === 0) byName.delete(name);
    }
  }

  return {
    /** `release` is called when the request is given up. What this returns ends the watch. */
    add(address: string, request: IncomingMessage, release = () => {}): () => void {
      if (!hasBody(request)) return () => {};
      const body = { address, request, before: request.socket.bytesRead, release };
      for (const [name] of countedFor(address)) {
        byName.set(name, (byName.get(name) ?? new Set()).add(body));
      }
      return () => forget(address, body);
    },

    /** The one that has brought least of an address, or of a network. False when all have come in whole. */
    giveUpOne(name: string): boolean {
      let least: Body | undefined;
      for (const body of byName.get(name) ?? []) {
        if (!body.request.complete && !(least && brought(least) <= brought(body))) least = body;
      }
      if (!least) return false;
      forget(least.address, least);
      least.release();
      least.request.socket.destroy();
      return true;
    },
  };
}

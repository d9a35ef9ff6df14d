/** What requests bring. A slow one may take an hour, but one that hardly sends holds space that others need. */
import type { IncomingMessage } from "node:http";
import { countedFor } from "../security/address";
import type { Store } from "../store";
import type { DeviceRef } from "../store/devices";
import { SECOND } from "../time";
import { senderOf } from "./callers";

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
    // A request doesn't always say that it has closed, and would stay in the memory for good.
    if (request.complete || socket.destroyed) clearInterval(looks);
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
  /** What it takes up while it is under way. */
  size: number;
  sender?: DeviceRef;
  release(): void;
}

const brought = ({ request, before }: Body) => request.socket.bytesRead - before;

/** The bodies of whoever has most under way among these. */
function largestShare(bodies: readonly Body[], ownerOf: (body: Body) => string): Body[] {
  const shares = new Map<string, { size: number; bodies: Body[] }>();
  for (const body of bodies) {
    const share = shares.get(ownerOf(body)) ?? { size: 0, bodies: [] };
    share.size += body.size;
    share.bodies.push(body);
    shares.set(ownerOf(body), share);
  }
  const [largest] = [...shares.values()].sort((one, other) => other.size - one.size);
  return largest?.bodies ?? [];
}

/** Bodies that may still be on their way, by address and by network. */
export function createBodies(store: Store) {
  const byName = new Map<string, Set<Body>>();

  function forget(address: string, body: Body): void {
    for (const [name] of countedFor(address)) {
      const bodies = byName.get(name);
      if (bodies?.delete(body) && bodies.size === 0) byName.delete(name);
    }
  }

  /** Looked up only where somebody has to make way. */
  const senderOfBody = (body: Body) => (body.sender ??= senderOf(store, body.request));

  return {
    /** `release` is called when the request is given up. What this returns ends the watch. */
    add(address: string, request: IncomingMessage, size = 1, release = () => {}): () => void {
      if (!hasBody(request)) return () => {};
      const body = { address, request, before: request.socket.bytesRead, size, release };
      for (const [name] of countedFor(address)) {
        byName.set(name, (byName.get(name) ?? new Set()).add(body));
      }
      return () => forget(address, body);
    },

    /**
     * Cuts one body of an address or a network, to make way for another: of the account that has most under way
     * there, the device that has most, and of its bodies the one that has brought least. False when all have come
     * in whole.
     */
    giveUpOne(name: string): boolean {
      const arriving = [...(byName.get(name) ?? [])].filter(({ request }) => !request.complete);
      const ofAccount = largestShare(arriving, (body) => senderOfBody(body).account);
      const [least] = largestShare(ofAccount, (body) => senderOfBody(body).udid).sort(
        (one, other) => brought(one) - brought(other),
      );
      if (!least) return false;
      forget(least.address, least);
      least.release();
      least.request.socket.destroy();
      return true;
    },
  };
}

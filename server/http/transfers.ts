/**
 * What requests bring, and what they are answered. A slow one may take an hour, but one that hardly moves holds space
 * that others need.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { countedFor } from "../security/address";
import type { Store } from "../store";
import type { DeviceRef } from "../store/devices";
import { SECOND } from "../time";
import { senderOf } from "./callers";

/** In each stretch a body has to bring this much, which the worst of lines does. */
const STRETCH = 30 * SECOND;
const LEAST_BYTES = 4096;
/** In milliseconds. An answer of which nothing was taken for so long is the first to make way. */
const UNTAKEN_AFTER = 10 * SECOND;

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

interface Transfer {
  address: string;
  request: IncomingMessage;
  response: ServerResponse;
  /** The bytes that the connection had brought when this began. */
  before: number;
  /** When the caller last took something of a long answer. */
  takenAt: number;
  /** What it takes up while it is under way. */
  size: number;
  sender?: DeviceRef;
  release(): void;
}

type Beginning = Pick<Transfer, "address" | "request" | "response"> &
  Partial<Pick<Transfer, "size" | "release">>;

const isArriving = ({ request }: Transfer) => !request.complete;
const isBeingTaken = ({ response }: Transfer) => response.headersSent && !response.writableFinished;

/** Of its body. Whatever comes behind that is another request, and earns an answer nothing. */
const brought = (transfer: Transfer) =>
  isArriving(transfer) ? transfer.request.socket.bytesRead - transfer.before : 0;

/** The transfers of whoever has most under way among these. */
function largestShare(
  transfers: readonly Transfer[],
  ownerOf: (transfer: Transfer) => string,
): Transfer[] {
  const shares = new Map<string, { size: number; transfers: Transfer[] }>();
  for (const transfer of transfers) {
    const share = shares.get(ownerOf(transfer)) ?? { size: 0, transfers: [] };
    share.size += transfer.size;
    share.transfers.push(transfer);
    shares.set(ownerOf(transfer), share);
  }
  const [largest] = [...shares.values()].sort((one, other) => other.size - one.size);
  return largest?.transfers ?? [];
}

/** Transfers that may still wait for their callers, by address and by network. */
export function createTransfers(store: Store) {
  const byName = new Map<string, Set<Transfer>>();

  function forget(transfer: Transfer): void {
    for (const [name] of countedFor(transfer.address)) {
      const transfers = byName.get(name);
      if (transfers?.delete(transfer) && transfers.size === 0) byName.delete(name);
    }
  }

  /** Looked up only where somebody has to make way. */
  const senderOfTransfer = (transfer: Transfer) =>
    (transfer.sender ??= senderOf(store, transfer.request));

  return {
    /** `release` is called when the request is given up. What this returns ends the watch. */
    add({ size = 1, release = () => {}, ...given }: Beginning): () => void {
      const { address, request, response } = given;
      const before = request.socket.bytesRead;
      const transfer = { ...given, size, release, before, takenAt: performance.now() };
      response.on("drain", () => {
        transfer.takenAt = performance.now();
      });
      for (const [name] of countedFor(address)) {
        byName.set(name, (byName.get(name) ?? new Set()).add(transfer));
      }
      return () => forget(transfer);
    },

    /**
     * Cuts one transfer of an address or a network, to make way for another. An answer that nobody takes goes first,
     * since most are fetched without a token, and a download can go on later. Else it is one of the account that has
     * most under way there, of the device that has most, and the one that has brought least. False when none waits
     * for its caller.
     */
    giveUpOne(name: string): boolean {
      const waiting = [...(byName.get(name) ?? [])].filter(
        (it) => isArriving(it) || isBeingTaken(it),
      );
      const since = performance.now() - UNTAKEN_AFTER;
      const untaken = waiting.filter((it) => !isArriving(it) && it.takenAt < since);
      const ofAccount = largestShare(
        untaken.length > 0 ? untaken : waiting,
        (it) => senderOfTransfer(it).account,
      );
      const [least] = largestShare(ofAccount, (it) => senderOfTransfer(it).udid).sort(
        (one, other) => brought(one) - brought(other) || one.takenAt - other.takenAt,
      );
      if (!least) return false;
      forget(least);
      least.release();
      least.request.socket.destroy();
      return true;
    },
  };
}

/**
 * What requests bring, and what they are answered. A slow one may take an hour, but one that hardly moves holds space
 * that others need.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { createCache } from "../cache";
import { countedFor } from "../security/address";
import { createWaits, type Waits } from "../security/waits";
import type { Store } from "../store";
import type { DeviceRef } from "../store/devices";
import { SECOND } from "../time";
import { senderOf } from "./callers";

/** In each stretch a body has to bring this much, which the worst of lines does. */
const STRETCH = 30 * SECOND;
const LEAST_BYTES = 4096;
/** In milliseconds. An answer of which nothing was taken for so long is the first to make way. */
const UNTAKEN_AFTER = 10 * SECOND;
/** In milliseconds. To look for such an answer, all that is under way is gone through. */
const LOOK_AGAIN_AFTER = 100;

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
  /** What it takes up by now. */
  size: number;
  sender: DeviceRef;
  /** For its turn, or for a hash. */
  waits: Waits;
  release(): void;
}

type Beginning = Pick<Transfer, "address" | "request" | "response"> &
  Partial<Pick<Transfer, "size" | "waits" | "release">>;

const isArriving = ({ request }: Transfer) => !request.complete;
const isBeingTaken = ({ response }: Transfer) => response.headersSent && !response.writableFinished;
const mayMakeWay = (transfer: Transfer) =>
  transfer.waits.mayBeRefused() ||
  (!transfer.request.socket.destroyed && (isArriving(transfer) || isBeingTaken(transfer)));

/** Of its body. Whatever comes behind that is another request, and earns an answer nothing. */
const brought = (transfer: Transfer) =>
  isArriving(transfer) ? transfer.request.socket.bytesRead - transfer.before : 0;

/** Kept up to date, since in a flood there are thousands of transfers, and each newcomer asks who has most. */
interface Share {
  size: number;
  /** Those of an account's devices. */
  parts: Map<string, Share>;
  /** Of one device. The longest untaken first. */
  transfers: Set<Transfer>;
}

const emptyShare = (): Share => ({ size: 0, parts: new Map(), transfers: new Set() });

/** Of whoever has most, the one that has brought least. */
function leastOfLargest({ parts, transfers }: Share): Transfer | undefined {
  for (const part of [...parts.values()].sort((one, other) => other.size - one.size)) {
    const found = leastOfLargest(part);
    if (found) return found;
  }
  let least: Transfer | undefined;
  let leastBytes = Number.POSITIVE_INFINITY;
  for (const transfer of transfers) {
    if (!mayMakeWay(transfer)) continue;
    const bytes = brought(transfer);
    if (bytes < leastBytes) [least, leastBytes] = [transfer, bytes];
    if (bytes === 0) break;
  }
  return least;
}

function* transfersIn({ parts, transfers }: Share): Generator<Transfer> {
  for (const part of parts.values()) yield* transfersIn(part);
  yield* transfers;
}

/** Transfers that may still wait for their callers, by address and by network. */
export function createTransfers(store: Store) {
  const byName = new Map<string, Share>();
  /** When no answer was found there that had been untaken for long. */
  const lookedAt = createCache<number>(10_000);

  /** The shares of its address or network, of its account there and of its device. */
  function sharesOf(name: string, { sender: { account, udid } }: Transfer) {
    const all = byName.get(name) ?? emptyShare();
    const ofAccount = all.parts.get(account) ?? emptyShare();
    const ofDevice = ofAccount.parts.get(udid) ?? emptyShare();
    return [all, ofAccount, ofDevice] as const;
  }

  function place(transfer: Transfer): void {
    const { address, sender, size } = transfer;
    for (const [name] of countedFor(address)) {
      const [all, ofAccount, ofDevice] = sharesOf(name, transfer);
      byName.set(name, all);
      all.parts.set(sender.account, ofAccount);
      ofAccount.parts.set(sender.udid, ofDevice);
      ofDevice.transfers.add(transfer);
      for (const share of [all, ofAccount, ofDevice]) share.size += size;
    }
  }

  /** False when it had been forgotten before. */
  function forget(transfer: Transfer): boolean {
    const { address, sender, size } = transfer;
    let wasThere = false;
    for (const [name] of countedFor(address)) {
      const [all, ofAccount, ofDevice] = sharesOf(name, transfer);
      if (!ofDevice.transfers.delete(transfer)) continue;
      wasThere = true;
      for (const share of [all, ofAccount, ofDevice]) share.size -= size;
      if (ofDevice.transfers.size === 0) ofAccount.parts.delete(sender.udid);
      if (ofAccount.parts.size === 0) all.parts.delete(sender.account);
      if (all.parts.size === 0) byName.delete(name);
    }
    return wasThere;
  }

  function longUntaken(name: string, all: Share): Transfer | undefined {
    const now = performance.now();
    if (now - (lookedAt.get(name) ?? Number.NEGATIVE_INFINITY) < LOOK_AGAIN_AFTER) return undefined;
    for (const transfer of transfersIn(all)) {
      const isUntaken = isBeingTaken(transfer) && transfer.takenAt < now - UNTAKEN_AFTER;
      if (isUntaken && mayMakeWay(transfer)) return transfer;
    }
    lookedAt.set(name, now);
    return undefined;
  }

  return {
    /** The sizes of all that an address or a network has under way. */
    sizeOf: (name: string) => byName.get(name)?.size ?? 0,

    /** `release` is called when the request is given up. */
    add(given: Beginning) {
      const { request, response } = given;
      const transfer: Transfer = {
        ...{ size: 1, waits: createWaits(), release: () => {}, ...given },
        ...{ before: request.socket.bytesRead, takenAt: performance.now() },
        sender: senderOf(store, request),
      };
      place(transfer);
      /** Goes to the end of its share. */
      function change(more: Partial<Pick<Transfer, "size" | "takenAt">>): void {
        if (forget(transfer)) place(Object.assign(transfer, more));
      }
      response.on("drain", () => change({ takenAt: performance.now() }));
      return {
        resize: (size: number) => change({ size }),
        forget: () => void forget(transfer),
      };
    },

    /**
     * Gives up one transfer of an address or a network, to make way for another. An answer that nobody takes goes first,
     * since most are fetched without a token, and a download can go on later. Else it is one of the account that has
     * most under way there, of the device that has most, and the one that has brought least. What waits here is refused,
     * and the line of any other cut. False when all are being served.
     */
    giveUpOne(name: string): boolean {
      const all = byName.get(name);
      const least = all && (longUntaken(name, all) ?? leastOfLargest(all));
      if (!least) return false;
      forget(least);
      if (least.waits.mayBeRefused()) least.waits.refuse();
      else least.request.socket.destroy();
      least.release();
      return true;
    },
  };
}

/**
 * What requests bring, and what they are answered. A slow one may take an hour, but one that hardly moves holds space
 * that others need.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import type { Socket } from "node:net";
import { countedFor, networkOf } from "../security/address";
import { createWaits, type Waits } from "../security/waits";
import type { Store } from "../store";
import { MINUTE, SECOND } from "../time";
import { senderOf } from "./callers";

/** In each stretch a body has to bring this much, which the worst of lines does. */
const STRETCH = 30 * SECOND;
const LEAST_BYTES = 4096;
/** In bytes a second. What brings less hardly moves. Each of three files on a poor line brings four times as much. */
const HARDLY = 1024;
/**
 * In milliseconds. The system takes megabytes of an answer at once, and nobody tells us how its caller gets on with them.
 * For so long it counts as moving, unless most of what is under way are answers: somebody may read none of his. Whose
 * connection has taken more than the system holds does read.
 */
const TAKEN_AHEAD = MINUTE;
/** In bytes. Linux holds four megabytes to be sent, and little for who reads nothing. */
const HELD_BY_SYSTEM = 5 * 1024 * 1024;
/**
 * In milliseconds. Who has all that is under way makes way as if it had stood still for so long, who has half of it for
 * half as long, and so on.
 */
const FOR_HAVING_ALL = 5 * MINUTE;
/**
 * In a flood there are thousands, and each newcomer needs one to make way. So a part of them is found at once, and that
 * holds for so many milliseconds.
 */
const FOUND_AT_ONCE = 1 / 16;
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

/** A network, an account, a device, or a connection. */
type Owner = string | Socket;

/** In place of a name, for all addresses together. */
export const ALL_ADDRESSES = "";

interface Transfer {
  address: string;
  request: IncomingMessage;
  response: ServerResponse;
  /** What it takes up by now. Nothing, once it is forgotten. */
  size: number;
  owners: Owner[];
  /** For its turn, or for a hash. */
  waits: Waits;
  /** As far as we have looked. */
  stillSince: number;
  /** What the connection had brought when we last looked. */
  bytesRead: number;
  release(): void;
}

type Beginning = Pick<Transfer, "address" | "request" | "response"> &
  Partial<Pick<Transfer, "size" | "waits" | "release">>;

const isArriving = ({ request }: Transfer) => !request.complete;
const isBeingTaken = ({ response }: Transfer) => response.headersSent && !response.writableFinished;
const hasRead = ({ request: { socket } }: Transfer) =>
  socket.bytesWritten - socket.writableLength > HELD_BY_SYSTEM;
const mayMakeWay = (transfer: Transfer) =>
  transfer.size > 0 &&
  (transfer.waits.mayBeRefused() ||
    (!transfer.request.socket.destroyed && (isArriving(transfer) || isBeingTaken(transfer))));

/** What comes behind a body is another request, and earns an answer nothing. */
function look(transfer: Transfer, now: number): void {
  const { request, response, stillSince, bytesRead } = transfer;
  if (isArriving(transfer)) {
    transfer.bytesRead = request.socket.bytesRead;
    const earned = ((transfer.bytesRead - bytesRead) / HARDLY) * SECOND;
    transfer.stillSince = Math.min(now, stillSince + earned);
  } else if (isBeingTaken(transfer) && response.writableLength === 0) {
    // Nothing lies here for the caller, so the delay is ours.
    transfer.stillSince = now;
  }
}

interface Share {
  size: number;
}

/** All that an address, a network or all of them have under way. */
interface Crowd extends Share {
  shares: Map<Owner, Share>;
  /** The oldest first, each with the shares of its owners. */
  transfers: Map<Transfer, Share[]>;
  /** Those to make way next, and when they were found. */
  stillest: Transfer[];
  lookedAt: number;
}

const emptyCrowd = (): Crowd => ({
  ...{ size: 0, shares: new Map(), transfers: new Map() },
  ...{ stillest: [], lookedAt: 0 },
});

/** Whoever has nothing left there is forgotten. */
function grow(shares: Map<Owner, Share>, owner: Owner, more: number): Share {
  const share = shares.get(owner) ?? { size: 0 };
  share.size += more;
  if (share.size > 0) shares.set(owner, share);
  else shares.delete(owner);
  return share;
}

/** Those that have stood still for longest. The more of all there its owners have, the more is added to that. */
function findStillest({ size, transfers }: Crowd, now: number): Transfer[] {
  const candidates = [...transfers].filter(([transfer]) => mayMakeWay(transfer));
  const isAnswer = (transfer: Transfer) => !isArriving(transfer) && isBeingTaken(transfer);
  const answers = candidates.filter(([transfer]) => isAnswer(transfer)).length;
  const areFew = answers < candidates.length / 2;
  const aheadOf = (transfer: Transfer) =>
    isAnswer(transfer) && (areFew || hasRead(transfer)) ? TAKEN_AHEAD : 0;
  const ranked = candidates.map(([transfer, shares]) => {
    look(transfer, now);
    const still = now - transfer.stillSince - aheadOf(transfer);
    const owned = shares.reduce((sum, share) => sum + share.size, 0) / shares.length;
    return { transfer, time: still + (owned / size) * FOR_HAVING_ALL };
  });
  return ranked
    .sort((one, other) => other.time - one.time)
    .slice(0, Math.ceil(ranked.length * FOUND_AT_ONCE))
    .map(({ transfer }) => transfer);
}

/** Transfers that may still wait for their callers, by address and by network. */
export function createTransfers(store: Store) {
  const byName = new Map<string, Crowd>();

  /** Files are fetched without a token. All of that counts together, and each connection as a device of its own. */
  function ownersOf(request: IncomingMessage): Owner[] {
    const { account, udid } = senderOf(store, request);
    return [account, udid ? `${account} ${udid}` : request.socket];
  }

  function resize(transfer: Transfer, size: number): void {
    const { address, owners } = transfer;
    const more = size - transfer.size;
    transfer.size = size;
    const names = countedFor(address).map(([name]) => name);
    for (const name of [...names, ALL_ADDRESSES]) {
      const crowd = byName.get(name) ?? emptyCrowd();
      const among = name === ALL_ADDRESSES ? [networkOf(address), ...owners] : owners;
      const shares = among.map((owner) => grow(crowd.shares, owner, more));
      if (size > 0) crowd.transfers.set(transfer, shares);
      else crowd.transfers.delete(transfer);
      crowd.size += more;
      if (crowd.size > 0) byName.set(name, crowd);
      else byName.delete(name);
    }
  }

  return {
    /** The sizes of all that an address or a network has under way. */
    sizeOf: (name: string) => byName.get(name)?.size ?? 0,

    /** `release` is called when the request is given up. */
    add({ size = 1, ...given }: Beginning) {
      const { request, response } = given;
      const transfer: Transfer = {
        ...{ waits: createWaits(), release: () => {}, ...given },
        ...{ size: 0, owners: ownersOf(request) },
        ...{ stillSince: performance.now(), bytesRead: request.socket.bytesRead },
      };
      resize(transfer, size);
      const move = () => {
        transfer.stillSince = performance.now();
      };
      request.once("end", move);
      response.on("drain", move);
      return {
        resize: (newSize: number) => transfer.size > 0 && resize(transfer, newSize),
        forget: () => resize(transfer, 0),
      };
    },

    /**
     * Gives up one transfer of an address or a network, to make way for another: never one that moves while another
     * hardly does, unless its account has much more there. What waits here is refused, and the line of any other cut.
     * False when all are being served.
     */
    giveUpOne(name: string): boolean {
      const crowd = byName.get(name);
      if (!crowd) return false;
      const now = performance.now();
      if (now - crowd.lookedAt > LOOK_AGAIN_AFTER) crowd.stillest = [];
      let least = crowd.stillest.find(mayMakeWay);
      if (!least) {
        Object.assign(crowd, { stillest: findStillest(crowd, now), lookedAt: now });
        [least] = crowd.stillest;
      }
      if (!least) return false;
      resize(least, 0);
      if (least.waits.mayBeRefused()) least.waits.refuse();
      else least.request.socket.destroy();
      least.release();
      return true;
    },
  };
}

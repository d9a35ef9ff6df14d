/** What has piled up for lines that take nothing, or too little. */
import type { IncomingMessage, Server, ServerResponse } from "node:http";
import type { Context } from "../context";
import { networkOf } from "../security/address";
import type { Limiter } from "../security/limiter";
import { createTally } from "../tally";
import { SECOND } from "../time";
import { senderOf } from "./callers";

const KB = 1024;
/** For a phone that is slow. Anything less is never held against it, nor against its neighbours. */
export const NEVER_MUCH = 64 * KB;
/** A line that has yet to take more gets nothing live. What many friends send at once does fit. */
export const MOST_LIVE = 4 * KB * KB;
/** An account's whole list of friends fits, and some pictures that come meanwhile. */
const MOST_OF_LINE = 10 * KB * KB;

export interface Pile {
  /** Empty while its account is a mere claim. */
  account: string;
  network: string;
  bytes: number;
}

/**
 * How much may wait for a line before it is spared what happens live. Where half of an account's or a network's
 * limit is used up, that is little, so that hardly anybody has to go.
 */
export function allowances(lines: Iterable<Pile>, limiter: Limiter): (line: Pile) => number {
  const held = new Map<string, number>();
  for (const { account, network, bytes } of lines) {
    if (bytes <= NEVER_MUCH) continue;
    for (const name of [account, network]) held.set(name, (held.get(name) ?? 0) + bytes);
  }
  const isHalfFull = (name: string, limit: "unsentKb" | "unsentKbByAddress") =>
    (held.get(name) ?? 0) * 2 > limiter.most(limit) * KB;
  return ({ account, network }) => {
    const isCrowded =
      (account !== "" && isHalfFull(account, "unsentKb")) ||
      isHalfFull(network, "unsentKbByAddress");
    return isCrowded ? NEVER_MUCH : MOST_LIVE;
  };
}

/**
 * Which of all have to make way, so that the rest takes up no more than `most`: what the networks with most have beyond what
 * they may all have. In each, the first may stay.
 */
export function beyondFairShare<Item extends { network: string }>(
  items: readonly Item[],
  sizeOf: (item: Item) => number,
  most: number,
): Item[] {
  const ofNetworks = createTally();
  const ranked = items.map((item) => {
    ofNetworks.add(item.network, sizeOf(item));
    return { item, rank: ofNetworks.of(item.network) };
  });
  let inAll = 0;
  return ranked
    .sort((one, other) => one.rank - other.rank)
    .map(({ item }) => item)
    .filter((item) => {
      inAll += sizeOf(item);
      return inAll > most;
    });
}

/**
 * The lines to cut, so that no account, no network and not all of them together hold more than their limit: first of the
 * accounts that hold most, and of those the fullest. Else whoever has hundreds of lines would have a neighbour cut for each long
 * list.
 */
export function overfull<Line extends Pile>(lines: Iterable<Line>, limiter: Limiter): Line[] {
  const all = [...lines];
  const full = all.filter(({ bytes }) => bytes > NEVER_MUCH);
  const ofAccounts = createTally();
  for (const { account, bytes } of full) ofAccounts.add(account, bytes);
  const byWeight = (one: Line, other: Line) =>
    ofAccounts.of(one.account) - ofAccounts.of(other.account) || one.bytes - other.bytes;
  const held = new Map<string, number>();
  function isTooMuch(name: string, bytes: number, limit: "unsentKb" | "unsentKbByAddress") {
    const total = (held.get(name) ?? 0) + bytes;
    const isOver = total > limiter.most(limit) * KB;
    if (isOver) limiter.tell(limit);
    else held.set(name, total);
    return isOver;
  }
  const cut = full
    .sort(byWeight)
    .filter(
      ({ account, network, bytes }) =>
        bytes > MOST_OF_LINE ||
        (account !== "" && isTooMuch(account, bytes, "unsentKb")) ||
        isTooMuch(network, bytes, "unsentKbByAddress"),
    );
  const mostInAll = limiter.most("unsentKbInAll") * KB;
  if (all.reduce((sum, { bytes }) => sum + bytes, 0) <= mostInAll) return cut;
  // Thousands that hold little each fill the memory too.
  const gone = new Set(cut);
  const kept = all.filter((line) => line.bytes > 0 && !gone.has(line)).sort(byWeight);
  const beyond = beyondFairShare(kept, ({ bytes }) => bytes, mostInAll);
  if (beyond.length > 0) limiter.tell("unsentKbInAll");
  return [...cut, ...beyond];
}

/** Cuts the connections of answers that nobody takes. Call this once all else listens to `server`. */
export function watchAnswers(server: Server, context: Context): void {
  const { limiter, store, addressOf } = context;
  const answers = new Map<ServerResponse, IncomingMessage>();
  server.on("request", (request: IncomingMessage, response: ServerResponse) => {
    answers.set(response, request);
    response.once("close", () => answers.delete(response));
  });

  function cutFullest(): void {
    const full = [...answers].filter(([{ writableLength }]) => writableLength > NEVER_MUCH);
    const piles = full.map(([{ writableLength: bytes }, request]) => ({
      ...{ bytes, socket: request.socket, network: networkOf(addressOf(request)) },
      account: senderOf(store, request).account,
    }));
    for (const { socket } of overfull(piles, limiter)) socket.destroy();
  }

  const clock = setInterval(cutFullest, SECOND);
  server.once("close", () => clearInterval(clock));
}

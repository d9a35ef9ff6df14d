/** Lines take turns at being read, so however much they bring at once, there is time for all else between. */
import type { Duplex } from "node:stream";
import { createPatience } from "../newcomers";
import { createWaitingLine } from "../security/waitingLine";
import type { Settings } from "../settings";

/** In milliseconds, of each round of the loop: of all networks, and of each. Whatever is read has to be served, too. */
const LONGEST_ROUND = 10;
const LONGEST_TURN = 1;
/** In bytes. That many tiny messages take some milliseconds, and so does one that ends here, however long it is. */
const PIECE = 2048;

/** Reads a little, and tells whether something is left. */
type ReadSome = () => boolean;
type Take = (readSome: ReadSome) => void;

interface Reader {
  network: string;
  /** Within the network, as his address and his account: on each level they take turns. */
  path(): string[];
  cut(): void;
}

export function createReadingTurns(reportFault: Settings["reportFault"]) {
  /** By network, in the order of their turns. */
  const waiting = new Map<string, ReturnType<typeof createWaitingLine<() => void>>>();
  const mustWait = createPatience();
  let isScheduled = false;

  function readOf(network: string): void {
    const line = waiting.get(network);
    const startedAt = performance.now();
    do line?.takeFirst()?.();
    while (performance.now() - startedAt < LONGEST_TURN && line?.size());
    waiting.delete(network);
    if (line?.size()) waiting.set(network, line);
  }

  function readRound(): void {
    isScheduled = false;
    const startedAt = performance.now();
    const longest = mustWait() ? 0 : LONGEST_ROUND;
    for (const network of [...waiting.keys()]) {
      readOf(network);
      if (performance.now() - startedAt >= longest) break;
    }
    if (waiting.size > 0) schedule();
  }

  function schedule(): void {
    if (!isScheduled) setImmediate(readRound);
    isScheduled = true;
  }

  function take(reader: Reader, readSome: ReadSome): void {
    const { network } = reader;
    const line = waiting.get(network) ?? createWaitingLine();
    waiting.set(network, line);
    line.add(reader.path(), () => {
      try {
        if (readSome()) take(reader, readSome);
      } catch (error) {
        // It would end the server.
        reportFault("Reading from a line", error);
        reader.cut();
      }
    });
    schedule();
  }
  return take;
}

export type ReadInTurn = ReturnType<typeof createReadingTurns>;

/** By stream, who takes its turns. */
const takers = new WeakMap<Duplex, { take: Take }>();

/**
 * What `stream` brings from now on passes in small pieces, and nothing more is taken off the line meanwhile. Called
 * again, it only changes who takes the turns.
 */
export function passInPieces(stream: Duplex, take: Take): void {
  const known = takers.get(stream);
  if (known) {
    known.take = take;
    return;
  }
  const taker = { take };
  takers.set(stream, taker);
  const push = stream.push.bind(stream);
  const askForMore = stream._read.bind(stream);
  let unread: Buffer = Buffer.alloc(0);
  let hasEnded = false;
  let isInTurn = false;

  function passSome(): boolean {
    isInTurn = !stream.destroyed && stream.readableFlowing === true;
    if (!isInTurn) return false;
    const piece = unread.subarray(0, PIECE);
    unread = unread.subarray(PIECE);
    push(piece);
    isInTurn = unread.length > 0;
    if (!isInTurn && hasEnded) push(null);
    return isInTurn;
  }

  function takeTurn(): void {
    if (isInTurn || unread.length === 0) return;
    isInTurn = true;
    taker.take(passSome);
  }

  Object.assign(stream, {
    push(chunk: Buffer | null): boolean {
      if (chunk === null) {
        hasEnded = true;
        return unread.length > 0 || push(null);
      }
      unread = unread.length > 0 ? Buffer.concat([unread, chunk]) : chunk;
      takeTurn();
      return unread.length === 0;
    },
    _read(size: number): void {
      if (unread.length === 0) askForMore(size);
    },
  });
  // A request may have to wait before more of it is read.
  stream.on("resume", takeTurn);
}

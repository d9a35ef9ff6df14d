/** How much one address, or network, may have under way, with or without a token, and whose request is next. */
import type { IncomingMessage } from "node:http";
import type { Socket } from "node:net";
import { setImmediate as nextRound } from "node:timers/promises";
import type { FastifyInstance, FastifyReply, FastifyRequest } from "fastify";
import type { Context } from "../context";
import { isTooWide, TOO_MUCH } from "../input";
import { createPatience } from "../newcomers";
import { Refusal } from "../refusal";
import { countedFor, networkOf } from "../security/address";
import { createFairQueue } from "../security/fairQueue";
import { beginRequest } from "../stretches";
import { createTally } from "../tally";
import { createTransfers } from "./transfers";

/** What even an empty request, or a file that passes through, is taken to hold. */
const LEAST_KB = 32;
const LARGEST_BODY_KB = 1024;
/** Between two rounds the server turns to its sockets. */
const REQUESTS_PER_ROUND = 8;
/** In milliseconds. Past this, the others wait for the next one. */
const LONGEST_ROUND = 20;

function turnAway(reply: FastifyReply): FastifyReply {
  reply.header("Connection", "close");
  // Not 200, as other refusals are: a download would take it for the file.
  return reply.code(503).send({ status: "error", data: new Refusal("server_busy").data });
}

declare module "fastify" {
  interface FastifyContextConfig {
    /** The body is written to the disk as it comes, as that of a form is, and never lies in the memory whole. */
    isPassedOn?: boolean;
  }
}

function kilobytesOf({ headers, routeOptions: { config } }: FastifyRequest): number {
  if (config.isPassedOn) return LEAST_KB;
  if (/^multipart\/form-data\s*(;|$)/i.test(headers["content-type"] ?? "")) return LEAST_KB;
  if (headers["transfer-encoding"]) return LARGEST_BODY_KB;
  const announced = Math.ceil(Number(headers["content-length"] ?? 0) / 1024);
  return Math.max(LEAST_KB, Math.min(announced, LARGEST_BODY_KB));
}

/** Resolves once the request's turn has come: its first, or another one if it takes long. */
export type TakeTurn = (request: FastifyRequest) => Promise<void>;

export function admitRequests(
  app: FastifyInstance,
  { limiter, addressOf, underWay, store }: Context,
): TakeTurn {
  const held = createTally();
  const transfers = createTransfers(store);
  const unanswered = new WeakMap<Socket, Set<() => void>>();
  /** Go on waiting for their turn when their sender has hung up. Then those that came whole give back what they hold. */
  const waiting = new WeakMap<IncomingMessage, () => void>();
  const rounds = createFairQueue(REQUESTS_PER_ROUND);
  /** The turns of the requests that are next, oldest first. */
  const turns = new Set<symbol>();
  /** When this round's first request was let in. */
  let begunAt: number | null = null;

  const mustWait = createPatience();
  /** Only then may others have been kept out. */
  let wasLong = false;

  function mayGo(turn: symbol): boolean {
    const [oldest] = turns;
    if (turn !== oldest) return false;
    return begunAt === null
      ? !(wasLong && mustWait())
      : performance.now() - begunAt <= LONGEST_ROUND;
  }

  /** Once its turn has come, a request is served at once, and only then is the next one let in. */
  async function nextTurn(): Promise<void> {
    const turn = Symbol("turn");
    turns.add(turn);
    do await nextRound();
    while (!mayGo(turn));
    turns.delete(turn);
    if (begunAt !== null) return;
    const startedAt = performance.now();
    begunAt = startedAt;
    setImmediate(() => {
      wasLong = performance.now() - startedAt > LONGEST_ROUND;
      begunAt = null;
    });
  }

  function change(address: string, kilobytes: number): void {
    for (const [name, part] of countedFor(address)) held.add(name, kilobytes * part);
  }

  /** An answer that waits behind another one never hears that their connection has closed. */
  function unansweredOn(socket: Socket): Set<() => void> {
    const known = unanswered.get(socket);
    if (known) return known;
    const releases = new Set<() => void>();
    unanswered.set(socket, releases);
    socket.once("close", () => {
      for (const release of releases) release();
    });
    return releases;
  }

  /** Who has most under way makes way, so he keeps out none of those behind his address. */
  function hasSpace(address: string, kilobytes: number): boolean {
    const most = limiter.most("requestKbByAddress");
    return countedFor(address).every(([name, part]) => {
      while (held.of(name) + kilobytes * part > most) if (!transfers.giveUpOne(name)) return false;
      return true;
    });
  }

  app.addHook("onRequest", async (request, reply) => {
    const { raw } = request;
    const address = addressOf(raw);
    const kilobytes = kilobytesOf(request);
    if (!hasSpace(address, kilobytes)) {
      limiter.tell("requestKbByAddress");
      return turnAway(reply);
    }
    if (raw.socket.destroyed) return reply.hijack();
    const releases = unansweredOn(raw.socket);
    const answer = { request: raw, response: reply.raw };
    const forget = transfers.add({ address, ...answer, size: kilobytes, release });
    function release(): void {
      if (!releases.delete(release)) return;
      forget();
      const giveBack = () => change(address, -kilobytes);
      if (raw.complete && waiting.has(raw)) waiting.set(raw, giveBack);
      else giveBack();
    }
    releases.add(release);
    change(address, kilobytes);
    reply.raw.once("close", release);
  });

  async function takeTurn(request: FastifyRequest): Promise<void> {
    const { raw, method, routeOptions } = request;
    const address = addressOf(raw);
    waiting.set(raw, () => {});
    await underWay.follow(rounds.run([networkOf(address), address], nextTurn));
    beginRequest(`${method} ${routeOptions.url}`);
    waiting.get(raw)?.();
    waiting.delete(raw);
  }

  // To read a large body takes longer than most answers, and many may arrive at once.
  const readJson = app.getDefaultJsonParser("error", "error");
  const asBytes = { parseAs: "buffer" } as const;
  app.addContentTypeParser<Buffer>("application/json", asBytes, (request, body, done) => {
    const read = () => {
      const text = body.toString();
      if (isTooWide(text)) done(new Refusal("invalid_request", TOO_MUCH));
      else void readJson(request, text, done);
    };
    takeTurn(request).then(read, done);
  });
  app.addContentTypeParser<Buffer>("text/plain", asBytes, (request, body, done) => {
    takeTurn(request).then(() => done(null, body.toString()), done);
  });

  app.addHook("preHandler", async (request, reply) => {
    if (request.body === undefined) await takeTurn(request);
    if (underWay.stopping.aborted) return turnAway(reply);
  });

  return takeTurn;
}

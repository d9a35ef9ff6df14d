/** How much one address, or network, may have under way, with or without a token, and whose request is next. */
import type { Socket } from "node:net";
import { setImmediate as nextRound } from "node:timers/promises";
import type { FastifyInstance, FastifyReply, FastifyRequest } from "fastify";
import type { Context } from "../context";
import { isTooWide, TOO_MUCH } from "../input";
import type { LimitName } from "../limits";
import { createPatience } from "../newcomers";
import { Refusal, refuse } from "../refusal";
import { countedFor, networkOf } from "../security/address";
import { createFairQueue, type Waiting } from "../security/fairQueue";
import { createWaits, type Waits } from "../security/waits";
import { createWorkLine } from "../security/workLine";
import { beginRequest, noteAnswer } from "../stretches";
import { senderOf } from "./callers";
import { ALL_ADDRESSES, createTransfers } from "./transfers";

/** What even an empty request, or a file that passes through, is taken to hold. */
const LEAST_KB = 32;
const LARGEST_BODY_KB = 1024;
/** Between two rounds the server turns to its sockets. */
const REQUESTS_PER_ROUND = 8;
/** In milliseconds. Past this, the others wait for the next one. */
const LONGEST_ROUND = 20;

function turnAway(reply: FastifyReply): never {
  reply.header("Connection", "close");
  return refuse("server_busy");
}

declare module "fastify" {
  interface FastifyContextConfig {
    /** The body is written to the disk as it comes, as that of a form is, and never lies in the memory whole. */
    isPassedOn?: boolean;
  }
  interface FastifyRequest {
    waits: Waits;
    /** Counts what has come of a body that didn't say how long it would be. */
    grow(bytes: number): void;
  }
}

const isPassedOn = ({ headers, routeOptions: { config } }: FastifyRequest) =>
  config.isPassedOn || /^multipart\/form-data\s*(;|$)/i.test(headers["content-type"] ?? "");

function kilobytesOf(request: FastifyRequest): number {
  if (isPassedOn(request)) return LEAST_KB;
  const announced = Math.ceil(Number(request.headers["content-length"] ?? 0) / 1024);
  return Math.max(LEAST_KB, Math.min(announced, LARGEST_BODY_KB));
}

/** Resolves once the request's turn has come: its first, or another one if it takes long. */
export type TakeTurn = (request: FastifyRequest) => Promise<void>;

export function admitRequests(
  app: FastifyInstance,
  { limiter, addressOf, underWay, store }: Context,
): TakeTurn {
  const transfers = createTransfers(store);
  const unanswered = new WeakMap<Socket, Set<() => void>>();
  const line = createWorkLine<Waiting>();
  const rounds = createFairQueue(REQUESTS_PER_ROUND, undefined, line);
  /** The turns of the requests that are next, oldest first. */
  const turns = new Set<symbol>();
  /** When this round's first request was let in. */
  let begunAt: number | null = null;

  const mustWait = createPatience();
  /** In milliseconds. For as long as the last round took, newcomers come first: they may have waited for its end. */
  let lastRound = { took: 0, endedAt: 0 };

  function mayGo(turn: symbol): boolean {
    const [oldest] = turns;
    if (turn !== oldest) return false;
    return begunAt === null
      ? !(mustWait() && performance.now() - lastRound.endedAt < lastRound.took)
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
      const endedAt = performance.now();
      lastRound = { took: endedAt - startedAt, endedAt };
      begunAt = null;
    });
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

  /**
   * What has stood still for longest makes way, so nobody keeps out the others behind his address. Returns the limit that
   * leaves no space all the same.
   */
  function makeSpace(address: string, kilobytes: number): LimitName | undefined {
    const ofAddress = countedFor(address).map(
      ([name, part]) => [name, "requestKbByAddress", part] as const,
    );
    const spaces = [...ofAddress, [ALL_ADDRESSES, "requestKbInAll", 1] as const];
    const full = spaces.find(([name, limit, part]) => {
      while ((transfers.sizeOf(name) + kilobytes) * part > limiter.most(limit)) {
        if (!transfers.giveUpOne(name)) return true;
      }
      return false;
    });
    return full?.[1];
  }

  /** What came whole goes on when its sender has hung up, and holds its space as long as it has to wait. */
  function hold(request: FastifyRequest, { raw: response }: FastifyReply, kilobytes: number): void {
    const { raw } = request;
    const address = addressOf(raw);
    const releases = unansweredOn(raw.socket);
    let size = kilobytes;
    let bytes = 0;
    let isOver = false;
    let transfer: ReturnType<typeof transfers.add> | null = null;

    function follow(): void {
      const isHeld = !isOver || waits.isWaiting();
      if (isHeld === (transfer !== null)) return;
      transfer?.forget();
      const beginning = { address, request: raw, response, waits, size, release };
      transfer = isHeld ? transfers.add(beginning) : null;
    }
    function release(): void {
      releases.delete(release);
      isOver = true;
      if (!raw.complete) waits.refuse();
      follow();
    }
    const waits = createWaits(follow);
    request.waits = waits;
    request.grow = (more) => {
      bytes += more;
      if (bytes <= size * 1024) return;
      // Somebody there makes way, and be it this one.
      makeSpace(address, LEAST_KB);
      size += LEAST_KB;
      transfer?.resize(size);
    };
    follow();
    releases.add(release);
    response.once("close", release);
  }

  app.addHook("onRequest", async (request, reply) => {
    const { raw } = request;
    const address = addressOf(raw);
    const kilobytes = kilobytesOf(request);
    const spent = makeSpace(address, kilobytes);
    if (spent) {
      limiter.tell(spent);
      turnAway(reply);
    }
    if (raw.socket.destroyed) return reply.hijack();
    hold(request, reply, kilobytes);
  });

  app.addHook("preParsing", (request, _reply, payload, done) => {
    const { "transfer-encoding": encoding } = request.headers;
    if (encoding && !isPassedOn(request)) {
      payload.on("data", ({ length }: Buffer) => request.grow(length));
    }
    done(null, payload);
  });

  async function awaitTurn({ raw, method, routeOptions }: FastifyRequest, waits?: Waits) {
    const address = addressOf(raw);
    const { account, udid } = senderOf(store, raw);
    const what = `${method} ${routeOptions.url}`;
    const path = [networkOf(address), address, account, udid, what];
    await underWay.follow(rounds.run(path, nextTurn, waits));
    beginRequest(what, (ms) => line.noteTook(path, ms));
  }

  /** Nothing has been done yet, so it can still be refused. */
  const awaitFirstTurn = (request: FastifyRequest) => awaitTurn(request, request.waits);

  async function takeTurn(request: FastifyRequest): Promise<void> {
    const end = request.waits.begin();
    await awaitTurn(request).finally(end);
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
    awaitFirstTurn(request).then(read, done);
  });
  app.addContentTypeParser<Buffer>("text/plain", asBytes, (request, body, done) => {
    awaitFirstTurn(request).then(() => done(null, body.toString()), done);
  });

  app.addHook("preHandler", async (request, reply) => {
    if (request.body === undefined) await awaitFirstTurn(request);
    if (underWay.stopping.aborted) turnAway(reply);
  });

  app.addHook("onSend", async () => noteAnswer());

  return takeTurn;
}

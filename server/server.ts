import { EventEmitter } from "node:events";
import { existsSync } from "node:fs";
import { createServer } from "node:http";
import type { Socket } from "node:net";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import cors from "@fastify/cors";
import Fastify, { type FastifyInstance } from "fastify";
import type { Context } from "./context";
import { type Door, listRoutes } from "./doors";
import { HEAD_DEADLINES, watchConnections } from "./http/connections";
import { answerOneByOne } from "./http/oneByOne";
import { createReadingTurns } from "./http/reading";
import { requireHttps } from "./http/strictTransport";
import { createTlsServer } from "./http/tls";
import { createUnderWay } from "./http/underWay";
import { watchAnswers } from "./http/unsent";
import { createLimitLog } from "./limitLog";
import { welcome } from "./newcomers";
import { openPushKeys } from "./push/keys";
import { createPushService } from "./push/service";
import { startRelay } from "./relay";
import { addRoutes } from "./routes";
import { createAddressReader } from "./security/address";
import { openGroupKeys } from "./security/groupKeys";
import { createHasher } from "./security/hashing";
import { createLimiter } from "./security/limiter";
import { createLookups } from "./security/lookups";
import { createNetworks } from "./security/networks";
import { addOfficialAccounts } from "./seed/officialAccounts";
import { type Settings, StartError } from "./settings";
import { serveSite } from "./site";
import { serveSockets } from "./socket";
import { DATABASE_FILE, openStore, type Store } from "./store";
import { startSweeper } from "./sweeper";
import { HOUR, MINUTE, SECOND } from "./time";

/** In which requests under way may still be answered once we are told to stop. Then all lines are cut. */
const STOP_GRACE = SECOND;
/** Requests go on once their line is cut. Only a fault, or a machine that hardly moves, makes one take so long. */
const LONGEST_WORK = 10 * SECOND;
/** A round may go through hundreds of thousands of files. The next one goes on. */
const LONGEST_SWEEP = SECOND / 2;
/** Node allows five minutes, in which a large file doesn't get up a slow line. */
const LONGEST_REQUEST = HOUR;
/**
 * Also between two requests, where Node allows five seconds. One that leaves just as its connection is closed is lost,
 * and proxies keep theirs for a minute.
 */
const LONGEST_SILENCE = 2 * MINUTE;

export interface RunningServer {
  port: number;
  /** An address that Node can call, without a trailing slash. */
  url: string;
  store: Store;
  events: Context["events"];
  routes: Door[];
  socketEvents: Door[];
  stop(): Promise<void>;
}

export async function startServer(settings: Settings): Promise<RunningServer> {
  const app = createApp(settings);
  const routes = listRoutes(app);
  const store = openData(settings.dataFolder);
  const { groupKeys, pushKeys } = openKeys(settings, store);
  const relay = await startRelay(settings).catch((error: unknown) => {
    store.close();
    throw error;
  });
  const scheme = settings.tls ? "https" : "http";
  /** Kept, since requests under way still need it once the server has stopped listening. */
  let port = 0;
  const publicUrl = () => settings.publicUrl ?? `${scheme}://localhost:${port}`;
  const pushService = createPushService({ settings, store, publicUrl }, pushKeys);
  const limiter = createLimiter(settings, createLimitLog(settings));
  const context: Context = {
    settings,
    store,
    events: new EventEmitter(),
    limiter,
    lookups: createLookups(store, limiter),
    hasher: createHasher(settings.hashCost, limiter),
    groupKeys,
    pushService,
    relay,
    underWay: createUnderWay(),
    readInTurn: createReadingTurns(settings.reportFault),
    addressOf: createAddressReader(settings.trustedProxies),
    networkFor: createNetworks(),
    publicUrl,
  };
  const sockets = serveSockets(app.server, context);
  watchConnections(app.server, context);
  watchAnswers(app.server, context);
  answerOneByOne(app.server);
  const sweeper = startSweeper(context);
  const lines = new Set<Socket>();
  app.server.on("connection", welcome);
  app.server.on("connection", (line: Socket) => {
    lines.add(line);
    line.once("close", () => lines.delete(line));
  });

  async function shutDown(): Promise<void> {
    const swept = sweeper.stop();
    context.underWay.end();
    context.hasher.dropWaiting();
    sockets.close();
    pushService.stop();
    const impatience = setTimeout(() => {
      for (const line of lines) line.destroy();
    }, STOP_GRACE);
    await app.close();
    clearTimeout(impatience);
    const within = (patience: number) => delay(patience, undefined, { ref: false });
    await Promise.race([context.underWay.settled(), within(LONGEST_WORK)]);
    await Promise.race([swept, within(LONGEST_SWEEP)]);
    await relay.stop();
    await Promise.all([store.files.settled(), store.backupObjects.settled()]);
    store.close();
  }

  try {
    requireHttps(app, settings);
    // Rights travel in headers, never in cookies, so a foreign page gains nothing by asking.
    await app.register(cors, { origin: "*", methods: ["GET", "HEAD", "POST", "PUT", "DELETE"] });
    await app.register(async (scope) => addRoutes(scope, context));
    // "/" is the heartbeat too: the app's page answers it where there is one.
    if (settings.siteFolder) await serveSite(app, settings.siteFolder, context.publicUrl);
    else app.get("/", async () => "Yarvo is running.");
    await listen(app, settings);
    port = portOf(app);
  } catch (error) {
    await shutDown();
    throw error;
  }

  let stopping: Promise<void> | undefined;
  return {
    port,
    url: `${scheme}://127.0.0.1:${port}`,
    store,
    events: context.events,
    routes,
    socketEvents: sockets.events,
    stop: () => (stopping ??= shutDown()),
  };
}

function createApp(settings: Settings): FastifyInstance {
  const { tls } = settings;
  return Fastify({
    serverFactory(handler) {
      const server = tls
        ? createTlsServer(tls, handler, settings)
        : createServer(HEAD_DEADLINES, handler);
      server.requestTimeout = LONGEST_REQUEST;
      server.keepAliveTimeout = LONGEST_SILENCE;
      return server.setTimeout(LONGEST_SILENCE);
    },
    forceCloseConnections: "idle",
    routerOptions: { caseSensitive: false, ignoreDuplicateSlashes: true },
  });
}

function openData(folder: string): Store {
  try {
    const store = openStore(folder);
    addOfficialAccounts(store);
    store.absences.arrive();
    return store;
  } catch (cause) {
    const advice = existsSync(join(folder, DATABASE_FILE))
      ? "Put that right, or restore a copy: with an empty folder, it would sign all phones out."
      : "Name a folder it may write to with YARVO_DATA.";
    throw new StartError(`Yarvo can't keep its data in ${folder} (${reasonOf(cause)}). ${advice}`);
  }
}

function openKeys(settings: Settings, store: Store) {
  try {
    return { groupKeys: openGroupKeys(settings, store), pushKeys: openPushKeys(settings) };
  } catch (error) {
    store.close();
    throw error;
  }
}

async function listen(app: FastifyInstance, { host, port }: Settings): Promise<void> {
  await app.ready();
  try {
    await app.listen({ host, port });
  } catch (cause) {
    const inUse = cause instanceof Error && "code" in cause && cause.code === "EADDRINUSE";
    throw new StartError(
      inUse
        ? `Port ${port} is in use. Stop what is running there, or choose another with YARVO_PORT.`
        : `Yarvo can't listen on ${host}:${port} (${reasonOf(cause)}). Check YARVO_HOST and YARVO_PORT.`,
    );
  }
}

function portOf(app: FastifyInstance): number {
  const address = app.server.address();
  if (address === null || typeof address === "string") throw new Error("Not listening yet");
  return address.port;
}

function reasonOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

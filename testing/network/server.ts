import { existsSync, statfsSync } from "node:fs";
import { cp, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type RunningServer, startServer } from "@server/server";
import { readSettings, type Settings } from "@server/settings";
import { DATABASE_FILE, openStore } from "@server/store";
import { driftedTotals } from "./totals";

export interface TestServer extends RunningServer {
  dataFolder: string;
  /** Every line the server has logged. */
  logged: string[];
  /** Goes down and keeps its data, until `resume`. */
  pause(): Promise<void>;
  /** Comes back on the same port with the same data. */
  resume(): Promise<void>;
  restart(): Promise<void>;
  /** Makes the nightly copy, to which `putBack` returns. */
  copyData(): Promise<void>;
  putBack(): Promise<void>;
  /** Every token that an account has had so far is answered with HTTP 401 from now on. */
  expireTokens(): void;
  /** The six digits in the newest mail. */
  lastMailedCode(): Promise<string>;
  /** Stops for good and removes the data. */
  stop(): Promise<void>;
}

/** Linux keeps this folder in memory. */
const IN_MEMORY = "/dev/shm";
const ROOM = 4 * 1024 ** 3;

/** The server waits for the disk at each commit, and hardly for memory. A benchmark measures that wait too. */
function parentOfData(): string {
  if (!process.env.VITEST || !existsSync(IN_MEMORY)) return tmpdir();
  const { bavail, bsize } = statfsSync(IN_MEMORY);
  return bavail * bsize >= ROOM ? IN_MEMORY : tmpdir();
}

/** Every migration takes the engine as long as all the rest of a start. */
async function makeEmptyDatabase(): Promise<Buffer> {
  const folder = await mkdtemp(join(parentOfData(), "yarvo-empty-"));
  try {
    openStore(folder).close();
    return await readFile(join(folder, DATABASE_FILE));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

let emptyDatabase: Promise<Buffer> | undefined;

/** Fails the running test, by way of `faults.ts`. A benchmark has no such hook, and prints it. */
function reportFault(what: string, cause: unknown): void {
  const report = globalThis.reportError ?? console.error;
  report(new Error(`In the server, ${what} failed: ${cause}`, { cause }));
}

/**
 * The real server on a free port, with a folder of its own, cheap hashes and no app to serve.
 * Limits by address are off unless `limits` names them, and a caller may claim any address. With
 * `earlierData`, the folder of a server that has stopped, it begins with a copy of that, and else with
 * an empty database whose migrations have run.
 */
export async function startTestServer(
  overrides: Partial<Settings> = {},
  earlierData?: string,
): Promise<TestServer> {
  const dataFolder = await mkdtemp(join(parentOfData(), "yarvo-server-"));
  if (earlierData) await cp(earlierData, dataFolder, { recursive: true });
  else {
    emptyDatabase ??= makeEmptyDatabase();
    await writeFile(join(dataFolder, DATABASE_FILE), await emptyDatabase);
  }
  const logged: string[] = [];
  const settings: Settings = {
    ...readSettings({ YARVO_PORT: "0", YARVO_SITE: "none", YARVO_HASH_COST: "4" }),
    dataFolder,
    limitsOff: "address",
    trustedProxies: ["loopback"],
    log: (line) => logged.push(line),
    reportFault,
    ...overrides,
  };
  let running = await startServer(settings);
  const { port, url, routes, socketEvents } = running;

  const copy = `${dataFolder}.copy`;
  const pause = () => running.stop();
  async function resume(): Promise<void> {
    running = await startServer({ ...settings, port });
  }

  return {
    port,
    url,
    routes,
    socketEvents,
    dataFolder,
    logged,
    get store() {
      return running.store;
    },
    get events() {
      return running.events;
    },
    pause,
    resume,
    restart: () => pause().then(resume),
    async copyData() {
      await rm(copy, { recursive: true, force: true });
      await cp(dataFolder, copy, { recursive: true, filter: (path) => !path.includes(".db") });
      // It would take the server for one that was only restarted.
      running.store.db.run("UPDATE absences SET since = since - 60000");
      running.store.db.run("VACUUM INTO ?", join(copy, DATABASE_FILE));
    },
    async putBack() {
      await pause();
      await rm(dataFolder, { recursive: true });
      await cp(copy, dataFolder, { recursive: true });
      await resume();
    },
    expireTokens() {
      running.store.db.run("UPDATE tokens SET expiresAt = 0");
    },
    async lastMailedCode() {
      const outbox = join(dataFolder, "outbox");
      const newest = (await readdir(outbox)).sort().at(-1) ?? "";
      const code = /^\d{6}$/m.exec(await readFile(join(outbox, newest), "utf8"))?.[0];
      if (!code) throw new Error("The newest mail holds no code");
      return code;
    },
    async stop() {
      await pause();
      const drifted = driftedTotals(dataFolder);
      if (drifted.length > 0) reportFault("adding up", drifted.join());
      await rm(dataFolder, { recursive: true, force: true });
      await rm(copy, { recursive: true, force: true });
    },
  };
}

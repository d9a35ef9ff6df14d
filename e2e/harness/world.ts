import { cpSync, existsSync } from "node:fs";
import { cp, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { type Line, openLine } from "@testing/network/line";
import { startTestServer, type TestServer } from "@testing/network/server";
import { ADDRESS, type PhoneOptions } from "./browser";
import { keptPath, VISITED } from "./kept";
import { Phone } from "./phone";
import { openSite, type SiteOptions, usesSharedSite } from "./site";

const DATA = "data";

/** A built app, its server, and the phones that use them. */
export interface World {
  readonly server: TestServer;
  /** The world's own to change. */
  readonly siteFolder: string;
  readonly phones: readonly Phone[];
  /** A new phone, switched on and showing `path` (the app, unless another is named). */
  phone(name: string, options?: PhoneOptions & { path?: string }): Promise<Phone>;
  stopServer(): Promise<void>;
  /** On the same port, with the same data. */
  startServer(): Promise<void>;
  close(): Promise<void>;
}

export interface WorldOptions extends SiteOptions {
  /** A folder of `saveWorld`: the server and the phones go on from there, each phone once it is switched on. */
  saved?: string;
  /** Spares the processor what no test is about. New phones have the app stored already, unless `firstVisit`. */
  quickStart?: boolean;
  /** New phones begin with an empty browser. */
  firstVisit?: boolean;
}

/** A third of what would be copied for each phone, and nothing that is missed. */
const SPARE = ["Cache", "GPUCache", "DawnGraphiteCache", "DawnWebGPUCache"];

/** At one go: to wait for each of some hundred small files takes the processor four times as long. */
export function copyProfile(from: string, to: string): void {
  cpSync(from, to, { recursive: true, filter: (path) => !SPARE.includes(basename(path)) });
}

/** What `createWorld` can go on from. The world's phones and its server are off afterwards. */
export async function saveWorld({ phones, server }: World, folder: string): Promise<void> {
  await Promise.all(phones.map((phone) => phone.stop()));
  await server.pause();
  await cp(server.dataFolder, join(folder, DATA), { recursive: true });
  for (const { name, profile } of phones) copyProfile(profile, join(folder, name));
}

interface Beginning {
  /** A profile folder to copy. Without one the browser begins empty. */
  profile?: string | undefined;
  /** Before ".localhost". What a profile has stored belongs to this name. */
  host: string;
}

/** What a new phone of this name begins with. */
function beginningOf(name: string, { firefox }: PhoneOptions, world: WorldOptions): Beginning {
  const saved = world.saved && join(world.saved, name);
  if (saved && existsSync(saved)) return { profile: saved, host: name };
  const visited = keptPath(VISITED);
  const hasVisited =
    world.quickStart &&
    !world.firstVisit &&
    !firefox &&
    // The stored app is that of the shared site, and allows only this address.
    usesSharedSite(world) &&
    world.settings?.publicUrl === ADDRESS.publicUrl;
  return hasVisited && visited ? { profile: visited, host: VISITED } : { host: name };
}

/** Tests use `openWorld`, which also cleans up; benchmarks and scripts call this and `close`. */
export async function createWorld(given: WorldOptions = {}): Promise<World> {
  const { saved, quickStart = false } = given;
  const options = { ...given, settings: { ...(quickStart && ADDRESS), ...given.settings } };
  const folder = await mkdtemp(join(tmpdir(), "yarvo-world-"));
  const siteFolder = join(folder, "site");
  const site = await openSite(siteFolder, options);
  const server = await startTestServer(
    { siteFolder, ...options.settings },
    saved && join(saved, DATA),
  );
  const phones: Phone[] = [];
  const lines: Line[] = [];

  return {
    server,
    get siteFolder() {
      return site.folder;
    },
    phones,
    async phone(name, { path, ...phoneOptions } = {}) {
      const line = await openLine(server.port);
      lines.push(line);
      const profile = join(folder, name);
      const { profile: earlier, host } = beginningOf(name, phoneOptions, options);
      if (earlier) copyProfile(earlier, profile);
      const startOptions = { quickStart, host, ...phoneOptions };
      const phone = new Phone(name, profile, line, startOptions, site.probePath);
      phones.push(phone);
      await phone.start(path);
      return phone;
    },
    stopServer() {
      for (const phone of phones) {
        phone.expectNetworkErrors();
        // Requests that reach a server which is closing are refused with a message.
        phone.expectErrors(/Failed to load resource: .* 503/);
      }
      return server.pause();
    },
    startServer: () => server.resume(),
    async close() {
      await Promise.all(phones.map((phone) => phone.kill()));
      await Promise.all(lines.map((line) => line.close()));
      await server.stop();
      await rm(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

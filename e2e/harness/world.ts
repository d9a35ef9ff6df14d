import { existsSync } from "node:fs";
import { cp, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Line, openLine } from "@testing/network/line";
import { startTestServer, type TestServer } from "@testing/network/server";
import { ADDRESS, type PhoneOptions } from "./browser";
import { keptPath, VISITED } from "./kept";
import { Phone } from "./phone";
import { buildSite, type SiteOptions, usesSharedSite } from "./site";

const DATA = "data";

/** A built app, its server, and the phones that use them. */
export interface World {
  readonly server: TestServer;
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

/** What `createWorld` can go on from. The world's phones and its server are off afterwards. */
export async function saveWorld({ phones, server }: World, folder: string): Promise<void> {
  await Promise.all(phones.map((phone) => phone.stop()));
  await server.pause();
  await cp(server.dataFolder, join(folder, DATA), { recursive: true });
  for (const { name, profile } of phones) {
    await cp(profile, join(folder, name), { recursive: true });
  }
}

/** Tests use `openWorld`, which also cleans up; benchmarks and scripts call this and `close`. */
export async function createWorld(options: WorldOptions = {}): Promise<World> {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-world-"));
  const siteFolder = join(folder, "site");
  const probePath = await buildSite(siteFolder, options);
  const { saved, quickStart = false, firstVisit = false } = options;
  const settings = { ...(quickStart && ADDRESS), ...options.settings };
  const isAsStored = usesSharedSite(options) && settings.publicUrl === ADDRESS.publicUrl;
  const visited = quickStart && !firstVisit && isAsStored ? keptPath(VISITED) : undefined;
  const server = await startTestServer({ siteFolder, ...settings }, saved && join(saved, DATA));
  const phones: Phone[] = [];
  const lines: Line[] = [];

  return {
    server,
    siteFolder,
    phones,
    async phone(name, { path, ...phoneOptions } = {}) {
      const line = await openLine(server.port);
      lines.push(line);
      const profile = join(folder, name);
      const own = saved && join(saved, name);
      const isKept = own !== undefined && existsSync(own);
      const earlier = isKept ? own : phoneOptions.firefox ? undefined : visited;
      if (earlier) await cp(earlier, profile, { recursive: true });
      const host = earlier && !isKept ? VISITED : name;
      const startOptions = { fewProcesses: quickStart, host, ...phoneOptions };
      const phone = new Phone(name, profile, line, startOptions, probePath);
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

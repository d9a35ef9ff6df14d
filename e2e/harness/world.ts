import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Line, openLine } from "@testing/network/line";
import { startTestServer, type TestServer } from "@testing/network/server";
import type { PhoneOptions } from "./browser";
import { Phone } from "./phone";
import { buildSite, type SiteOptions } from "./site";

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

/** Tests use `openWorld`, which also cleans up; benchmarks and scripts call this and `close`. */
export async function createWorld(options: SiteOptions = {}): Promise<World> {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-world-"));
  const siteFolder = join(folder, "site");
  await buildSite(siteFolder, options);
  const server = await startTestServer({ siteFolder, ...options.settings });
  const phones: Phone[] = [];
  const lines: Line[] = [];

  return {
    server,
    siteFolder,
    phones,
    async phone(name, { path, ...phoneOptions } = {}) {
      const line = await openLine(server.port);
      lines.push(line);
      const phone = new Phone(name, join(folder, name), line, phoneOptions);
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

/** Runs a server in a process of its own, ours or the barest that does the same, with clients that use it. */
import { fork } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openStore, type Store } from "@server/store";
import { addDevice, type Credentials, openRawSocket, type RawSocket } from "@testing/raw/rawSocket";
import type { Report } from "./relay.server";

export interface Relay {
  url: string;
  people: Credentials[];
  clients: RawSocket[];
  peakMegabytes(): Promise<number>;
  /** The server's time of the processor so far. */
  workMs(): Promise<number>;
}

interface Crowd {
  people: number;
  seed(store: Store, numbers: readonly string[], folder: string): void;
}

/** What a machine with half a gigabyte gives a server. With more memory the collector lets more garbage lie. */
const HEAP_MEGABYTES = 256;

export const numberOf = (index: number) => String(200_000_000 + index);

/**
 * The clients come connected, in the order of their numbers. Their accounts are written straight
 * into the store, as is whatever `seed` adds: signing up is slow on purpose.
 */
export async function onRelay<Result>(
  kind: "yarvo" | "bare",
  { people, seed }: Crowd,
  play: (relay: Relay) => Promise<Result>,
): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-relay-"));
  const store = openStore(folder);
  const credentials = store.transaction(() => {
    const numbers = Array.from({ length: people }, (_, index) => numberOf(index));
    for (const number of numbers) store.accounts.create(number, "key", {});
    seed(store, numbers, folder);
    return numbers.map((number) => addDevice(store, number, "primary"));
  });
  store.close();

  const execArgv = [...process.execArgv, `--max-old-space-size=${HEAP_MEGABYTES}`];
  const server = fork(new URL("./relay.server.ts", import.meta.url), [kind, folder], { execArgv });
  const exited = once(server, "exit");
  const clients: RawSocket[] = [];

  async function report(): Promise<Report> {
    server.send("report");
    const [answer] = await once(server, "message", { signal: AbortSignal.timeout(60_000) });
    return answer;
  }

  try {
    const { url } = await report();
    for (const person of credentials) clients.push(await openRawSocket({ url }, person));
    return await play({
      url,
      people: credentials,
      clients,
      workMs: async () => (await report()).workMs,
      peakMegabytes: async () => (await report()).peakMegabytes,
    });
  } finally {
    for (const client of clients) client.close();
    server.kill();
    await exited;
    await rm(folder, { recursive: true, force: true });
  }
}

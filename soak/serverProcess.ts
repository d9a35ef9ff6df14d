/*
 * Runs the server as a child process and hands back an object that starts it, kills it and reads
 * its database. The methods share the running child and its port: `start` sets both, `kill` clears
 * both. One list gathers errors across restarts.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { fileURLToPath } from "node:url";
import Engine from "libsql";

const MAIN = fileURLToPath(new URL("../server/main.ts", import.meta.url));

export type ServerProcess = ReturnType<typeof createServerProcess>;

/** The server as `npm start` runs it. Each start takes a free port: the old one may be gone. */
export function createServerProcess(dataFolder: string, siteFolder: string) {
  const env = {
    PATH: process.env.PATH,
    YARVO_PORT: "0",
    YARVO_DATA: dataFolder,
    YARVO_SITE: siteFolder,
    YARVO_HASH_COST: "4",
    YARVO_LIMITS_OFF: "address",
  };
  const errors: string[] = [];
  let running: ChildProcess | undefined;
  let port = 0;

  return {
    /** The lines of the server's error stream, and ends that nobody asked for. */
    errors,
    port: () => port,

    async start(): Promise<void> {
      if (running) return;
      const child = spawn(process.execPath, ["--import", "tsx", MAIN], { env });
      running = child;
      child.stderr.on("data", (text) => errors.push(`server: ${text}`));
      child.on("exit", (code) => {
        // `kill` clears `running` before it sends the signal, so an exit that was asked for isn't
        // recorded.
        if (running !== child) return;
        running = undefined;
        errors.push(`server: it ended by itself (${code})`);
      });
      for await (const line of createInterface(child.stdout)) {
        // A line without a match gives 0 and the loop reads on; `localhost:4321` gives 4321 and
        // ends it.
        port = Number(/localhost:(\d+)/.exec(line)?.[1] ?? 0);
        if (port) break;
      }
      if (!port) throw new Error(`The server didn't start.\n${errors.join("\n")}`);
      // Leaving the loop closes the reader, which pauses the stream. Unread output could then fill
      // the pipe and block the server.
      child.stdout.resume();
    },

    async kill(): Promise<void> {
      const child = running;
      running = undefined;
      port = 0;
      // When no signal could be sent, `kill` gives false, and waiting for `exit` might never end.
      if (child?.kill("SIGKILL")) await once(child, "exit");
    },

    /** Everything that the server still keeps for some device. */
    waiting(): string[] {
      const db = new Engine(join(dataFolder, "yarvo.db"), { timeout: 5000 });
      try {
        const sql = `SELECT kind || ' ' || created || ' for ' || account FROM inbox UNION ALL
          SELECT type || ' ' || created || ' for ' || account FROM groupCopies JOIN groupPosts ON id = post`;
        return db.prepare(sql).raw().all().map(String);
      } finally {
        db.close();
      }
    },
  };
}

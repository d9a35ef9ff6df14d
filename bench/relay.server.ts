// The server of one relay run, in a process of its own: <yarvo | bare> <data folder>
import { once } from "node:events";
import { createServer } from "node:http";
import { join } from "node:path";
import { TURNS_PER_COMMIT } from "@server/socket/turns/turns";
import Engine from "libsql";
import { Server } from "socket.io";
import { SOCKET_PATH } from "@/wire/socket/auth";

export interface Report {
  url: string;
  /** The most memory that has been resident so far. */
  peakMegabytes: number;
  /** The time of the processor so far. */
  workMs: number;
}

async function startYarvo(folder: string): Promise<string> {
  const { startServer } = await import("@server/server");
  const { readSettings } = await import("@server/settings");
  const settings = readSettings({ YARVO_PORT: "0", YARVO_SITE: "none", YARVO_DATA: folder });
  // All of its clients share one address.
  return (await startServer({ ...settings, limitsOff: "address" })).url;
}

/** Commits in groups as ours does, forwards and acknowledges, and neither checks nor decrypts anything. */
async function startBareRelay(folder: string): Promise<string> {
  const db = new Engine(join(folder, "bare.db"));
  db.exec(`
    PRAGMA journal_mode = WAL;
    PRAGMA synchronous = FULL;
    CREATE TABLE messages (sender TEXT, body TEXT)`);
  const insert = db.prepare("INSERT INTO messages VALUES (?, ?)");
  const waiting: { rows: string[][]; onStored(): void }[] = [];
  function commit(): void {
    const group = waiting.splice(0, TURNS_PER_COMMIT);
    if (waiting.length > 0) setImmediate(commit);
    db.exec("BEGIN");
    for (const row of group.flatMap(({ rows }) => rows)) insert.run(row);
    db.exec("COMMIT");
    for (const { onStored } of group) onStored();
  }
  function store(rows: string[][], onStored: () => void): void {
    if (waiting.length === 0) setImmediate(commit);
    waiting.push({ rows, onStored });
  }

  const http = createServer();
  const members = new Set<string>();
  new Server(http, { path: SOCKET_PATH }).on("connection", (socket) => {
    const sender = String(socket.handshake.auth.userNumber);
    const partner = String(Number(sender) ^ 1);
    members.add(sender);
    socket.join([sender, "group"]);
    socket.on("chatConfig", (payload, acknowledge) => {
      store([[sender, JSON.stringify(payload)]], () => {
        // Unread, so it stays under the sender's key: as a plain record the client leaves it alone.
        socket.to(partner).emit("chatConfig", { relayed: payload });
        acknowledge({ status: "ok" });
      });
    });
    socket.on("GROUP_CONFIG", (payload, acknowledge) => {
      const copies = [...members].map((member) => [member, ""]);
      store([[sender, JSON.stringify(payload)], ...copies.slice(1)], () => {
        socket.to("group").emit("GROUP_CONFIG", { relayed: payload });
        acknowledge({ status: "ok" });
      });
    });
    socket.on("UPDATE_SENT_STATUS", (_, acknowledge) => acknowledge({ status: "ok" }));
  });
  await once(http.listen(0, "127.0.0.1"), "listening");
  const address = http.address();
  if (address === null || typeof address === "string") throw new Error("Not listening");
  return `http://127.0.0.1:${address.port}`;
}

const [kind, folder = ""] = process.argv.slice(2);
const started = kind === "bare" ? startBareRelay(folder) : startYarvo(folder);

process.on("disconnect", () => process.exit());
process.on("message", async () => {
  const { user, system } = process.cpuUsage();
  const report: Report = {
    url: await started,
    workMs: (user + system) / 1000,
    peakMegabytes: process.resourceUsage().maxRSS / 1024,
  };
  process.send?.(report);
});

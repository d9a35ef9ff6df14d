/** Twenty accounts of one network do their worst, while two friends who have nothing to do with them write. */
import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openRawSocket, type RawSocket, rawEnvelope } from "@testing/raw/rawSocket";
import { delay } from "@/core/async/deadline";
import type { Health, Question, State } from "./messages";

const WRITE_EVERY = 200;
const MINUTE = 60_000;
/** Past this, the log says what the server was at. */
const SLOW = 500;
/** Nobody's message may take longer. */
const TOO_SLOW = 1000;

const startProcess = (name: string, ...args: string[]) =>
  fork(new URL(`./${name}.ts`, import.meta.url), args);

/** One question at a time: answers come in their order. */
function askerOf(child: ChildProcess) {
  let last: Promise<unknown> = Promise.resolve();
  return <Answer>(question: Question): Promise<Answer> => {
    const answer = last.then(async () => {
      child.send(question);
      const [reply] = await once(child, "message");
      return reply;
    });
    last = answer;
    return answer;
  };
}

function percentile(times: readonly number[], share: number): number {
  const sorted = times.toSorted((a, b) => a - b);
  return Math.round(sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * share))] ?? 0);
}

const summary = (times: readonly number[]) =>
  `${times.length} messages: median ${percentile(times, 0.5)} ms, 99 % ${percentile(times, 0.99)}, worst ${percentile(times, 1)}`;

const workIn = ({ longest }: Health) =>
  longest.map(({ what, ms }) => `${what} ${Math.round(ms)} ms`).join(", ");

/** How long one message takes from one friend to the other, who then lets the server forget it. */
async function timeMessage(sender: RawSocket, receiver: RawSocket, [from, to]: string[]) {
  const created = String(Date.now());
  const envelope = rawEnvelope(from ?? "", to ?? "", { created });
  const startedAt = performance.now();
  const arrival = new Promise((resolve) => receiver.socket.once("chatConfig", resolve));
  sender.tell("chatConfig", envelope);
  await arrival;
  const ms = performance.now() - startedAt;
  receiver.tell("DELETE_MULTIPLE_MESSAGES", [
    { id: created, conversationId: envelope.conversationId },
  ]);
  return ms;
}

/** Gives the time that the slowest message took. */
export async function soakUnderAttack(minutes: number, log: (line: string) => void) {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-attack-"));
  const server = startProcess("server", folder);
  const ask = askerOf(server);
  const state = await ask<State>("state");
  const people = state.friends.map(({ number }) => number);
  const [sender, receiver] = await Promise.all([
    openRawSocket(state, state.friends[0]),
    openRawSocket(state, state.friends[1]),
  ]);
  const attackers = startProcess("attackers");
  attackers.on("message", async (message: "ready" | State["friends"][0]) => {
    attackers.send(message === "ready" ? state : await ask<object>({ signInAgain: message }));
  });

  const fail = (who: string) => (code: number | null) => {
    log(`The ${who} ended by itself (${code}).`);
    process.exit(1);
  };
  server.on("exit", fail("server"));
  attackers.on("exit", fail("attack"));

  const all: number[] = [];
  const end = Date.now() + minutes * MINUTE;
  let latest: number[] = [];
  let nextReport = Date.now() + MINUTE;
  let workBefore = (await ask<Health>("health")).workMs;
  while (Date.now() < end) {
    const ms = await timeMessage(sender, receiver, people);
    all.push(ms);
    latest.push(ms);
    const time = new Date().toISOString().slice(11, 19);
    if (ms > SLOW) {
      const health = await ask<Health>("health");
      log(`${time} SLOW: ${Math.round(ms)} ms. The server was at: ${workIn(health)}`);
    }
    if (Date.now() >= nextReport) {
      const health = await ask<Health>("health");
      const busy = Math.round((health.workMs - workBefore) / (MINUTE / 100));
      const sizes = `${Math.round(health.megabytes)} MB of memory, database ${Math.round(health.databaseMegabytes)} MB`;
      log(`${time} ${summary(latest)}. ${busy} % of a core, ${sizes}. Longest: ${workIn(health)}`);
      latest = [];
      nextReport += MINUTE;
      workBefore = health.workMs;
    }
    await delay(WRITE_EVERY);
  }

  for (const child of [server, attackers]) child.removeAllListeners("exit");
  const stopAt = performance.now();
  const stopped = once(server, "exit");
  server.kill();
  await stopped;
  log(
    `In all, ${summary(all)}. A stop under attack took ${Math.round(performance.now() - stopAt)} ms.`,
  );
  attackers.kill();
  for (const { close } of [sender, receiver]) close();
  await rm(folder, { recursive: true, force: true });
  return all.every((ms) => ms <= TOO_SLOW);
}

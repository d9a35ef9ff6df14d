import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { openStore } from "../../store";
import { createTurns } from "../turns";

function workFor(ms: number): void {
  const until = performance.now() + ms;
  while (performance.now() < until);
}

test("after a long turn the others wait for the next commit, in order, and none is forgotten", async () => {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-turns-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const store = openStore(folder);
  onTestFinished(store.close);
  const turns = createTurns(store, (_, error) => {
    throw error;
  });
  const heard: string[] = [];
  const turn = (name: string, ms: number) => ({
    work() {
      heard.push(name);
      workFor(ms);
      turns.afterCommit(() => heard.push(`${name} told`));
    },
    onFailure(error: unknown) {
      throw error;
    },
  });
  turns.take(turn("slow", 100));
  turns.take(turn("next", 0));
  await expect.poll(() => heard.length).toBe(4);
  expect(heard).toEqual(["slow", "slow told", "next", "next told"]);
});

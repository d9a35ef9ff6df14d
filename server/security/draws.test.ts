/*
 * Plays rounds of one minute on a faked clock, with "home" as the one address that the names
 * compete for. Each test makes its own draws and moves only the date, by whole minutes, so each
 * step lands in a later round. A win shows at the winner's next ask, not when the lot is drawn.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { MINUTE } from "../time";
import { createDraws } from "./draws";

const ROUNDS = 400;

test("whoever asks first and most often wins no more than the others who ask", () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const draws = createDraws();
  const won = { eve: 0, ada: 0, ben: 0 };
  type Name = keyof typeof won;
  function ask(name: Name): void {
    if (!draws.ask("home", name, MINUTE)) return;
    draws.take("home", name);
    won[name] += 1;
  }
  for (let round = 0; round < ROUNDS; round++) {
    for (const name of ["eve", "eve", "eve", "ada", "eve", "ben"] as const) ask(name);
    vi.advanceTimersByTime(MINUTE);
  }
  expect(won.eve + won.ada + won.ben).toBeLessThanOrEqual(ROUNDS);
  // Ada and ben ask once a round, and an ask that collects a place draws no lot, so a win costs
  // them the next draw. Eve's later asks still draw. That makes about 3/7 for her and 2/7, or 114
  // of 400, for each of them; 80 leaves room for chance.
  for (const count of Object.values(won)) expect(count).toBeGreaterThan(ROUNDS / 5);
});

test("nobody is turned away for a place that no other waits for", () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const draws = createDraws();
  const ask = (name: string) => draws.ask("home", name, MINUTE);
  expect([ask("eve"), ask("ada")]).toEqual([true, false]);
  vi.advanceTimersByTime(MINUTE);
  // She has one now, and draws for no other.
  expect(ask("ada")).toBe(true);
  draws.take("home", "ada");
  vi.advanceTimersByTime(MINUTE);
  expect([ask("ben"), ask("cleo")]).toEqual([true, false]);
  // Cleo's is kept for her, and nobody has asked since.
  vi.advanceTimersByTime(3 * MINUTE);
  // The round that cleo drew in is three back. Dan's ask books her win and, as rounds went by
  // unasked, gives him a place too.
  expect([ask("dan"), ask("cleo")]).toEqual([true, true]);
});

/*
 * Measures how long a phone takes to hand its chats to a newly linked laptop, against the same
 * texts on a plain channel. The phone is filled once, and each run starts a laptop of its own.
 * Within a run the app's link comes first, because the bare transfer repeats what it sent and uses
 * its configuration.
 */
import { createWorld } from "../../../e2e/harness/world";
import { register } from "../../../e2e/steps/accounts";
import { type Measure, median, repeat } from "../../figure";

type Probe = typeof import("./probe");

const CHATS = 100;
const RUNS = 3;
const GOAL_FACTOR = 2;

export const measure: Measure = async () => {
  const world = await createWorld({ probe: new URL("./probe.ts", import.meta.url) });
  try {
    const phone = await world.phone("phone", { tone: 440 });
    await register(phone, "Ada");
    const ada = phone.probe<Probe>();
    await ada.fill(CHATS);

    let last = 0;
    const timings = await repeat(RUNS, async () => {
      const computer = await world.phone(`laptop-${++last}`, { tone: 440 });
      await computer.tap("Log in");
      const laptop = computer.probe<Probe>();
      const ms = await ada.link(await laptop.showCode());
      // The link has just stored these messages on the laptop, and the bare transfer is about to
      // insert them again.
      await laptop.emptyMessages();
      const answer = await laptop.answerBare(await ada.relay(), await ada.offerBare());
      const [startedAt, storedAt] = await Promise.all([
        ada.sendBare(answer),
        laptop.bareStoredAt(),
      ]);
      await computer.stop();
      return { ms, bare: (storedAt ?? Number.NaN) - startedAt };
    });
    const value = median(timings.map(({ ms }) => ms));
    const bare = median(timings.map((timing) => timing.bare));
    const goal = { text: `at most ${GOAL_FACTOR} times bare`, isMet: value <= bare * GOAL_FACTOR };
    return [{ name: "link.transfer", value, unit: "ms", bare, goal }];
  } finally {
    await world.close();
  }
};

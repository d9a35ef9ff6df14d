import { createWorld } from "../../../e2e/harness/world";
import { type Figure, type Measure, median, repeat } from "../../figure";
import type { Timing } from "./probe";

const RUNS = 5;
const READ_GOAL_MS = 100;
const PAGE_GOAL_FACTOR = 5;
const STORE_GOAL_FACTOR = 3;
const STORED_MESSAGES = 5000;

async function readFigure(
  name: string,
  sample: () => Promise<Timing>,
  factor?: number,
): Promise<Figure> {
  const timings = await repeat(RUNS, sample);
  const value = median(timings.map(({ ms }) => ms));
  const bare = median(timings.map((timing) => timing.bare));
  const goal = factor
    ? { text: `at most ${factor} times bare`, isMet: value <= bare * factor }
    : { text: `at most ${READ_GOAL_MS} ms`, isMet: value <= READ_GOAL_MS };
  return { name, value, unit: "ms", bare, goal };
}

export const measure: Measure = async () => {
  const world = await createWorld({ app: false, probe: new URL("./probe.ts", import.meta.url) });
  try {
    const phone = await world.phone("phone-a");
    const probe = phone.probe<typeof import("./probe")>();
    await probe.seed({ chats: 500, messages: 200_000 });

    const reads = [
      await readFigure("db.list", () => probe.list()),
      await readFigure("db.open", () => probe.open(), PAGE_GOAL_FACTOR),
      await readFigure("db.page", () => probe.page(), PAGE_GOAL_FACTOR),
    ];
    const { ms, bare } = await probe.store(STORED_MESSAGES);
    const goal = {
      text: `at most ${STORE_GOAL_FACTOR} times bare`,
      isMet: ms <= bare * STORE_GOAL_FACTOR,
    };
    return [...reads, { name: "db.store", value: ms, unit: "ms", bare, goal }];
  } finally {
    await world.close();
  }
};

import { availableParallelism } from "node:os";
import type { Plugin } from "vite";
import { defineConfig } from "vitest/config";
import { BaseSequencer, type TestSpecification } from "vitest/node";
import { openModuleCache } from "./testing/moduleCache.ts";

/** They take long, which their size doesn't show. Begun last, they would still run when all others have ended. */
const LONG = [
  "e2e/app/everyScreen.test.ts",
  "e2e/app/firefox.test.ts",
  "e2e/app/soak.test.ts",
  "e2e/backup/backup.test.ts",
  "e2e/calls/calls.test.ts",
  "e2e/media/transfer.test.ts",
  "e2e/people/invitation.test.ts",
  "server/socket/tests/heldUp.test.ts",
  "server/socket/tests/noEnd.test.ts",
  "src/backup/killedBackup.test.ts",
  "src/backup/restore/sequence.test.ts",
  "src/devicelink/comingBack.test.ts",
  "src/groups/actions/refused.test.ts",
  "src/messaging/control/friends/friends.test.ts",
  "src/messaging/control/friends/resync.test.ts",
  "src/messaging/fullInbox.test.ts",
  "src/services/session/newestWord.test.ts",
  "src/transport/connection/line.test.ts",
];

/** `npm run test:quick` asks for the opposite: its first answer is to come soon. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    const isLong = ({ moduleId }: TestSpecification) =>
      LONG.some((name) => moduleId.endsWith(name));
    const longestFirst = [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
    return process.env.SHORTEST_FIRST ? longestFirst.toReversed() : longestFirst;
  }
}

const inNode = {
  setupFiles: ["testing/setup.ts"],
  // A worker loads the server and the libraries once, and not for each file (`testing/afresh.ts`).
  isolate: false,
  // Only a hang may end a test, not a busy machine.
  testTimeout: 240_000,
  hookTimeout: 240_000,
  expect: { poll: { timeout: 30_000, interval: 20 } },
};

/**
 * Vitest reads cached modules as bytes where it runs `globalSetup`, and stops at the first one that asks for a stack
 * trace, as the browsers' driver does. So there nothing is cached.
 */
const spareGlobalSetup: Plugin = {
  name: "spare-global-setup",
  configureVitest({ experimental_defineCacheKeyGenerator: defineKey }) {
    defineKey(({ environment }) => (environment.name === "__vitest__" ? false : undefined));
  },
};

/**
 * Tests wait for a part of their time, and those without a browser for more than half. A number that somebody asks for
 * holds for all.
 */
const moreWorkers: Plugin = {
  name: "more-workers",
  configureVitest({ project, vitest: { config } }) {
    if (config.watch || config.maxWorkers) return;
    const perCore = project.name === "e2e" ? 1.25 : 2;
    project.config.maxWorkers ||= Math.ceil(perCore * availableParallelism());
  },
};

export default defineConfig({
  plugins: [spareGlobalSetup, moreWorkers],
  resolve: { tsconfigPaths: true },
  test: {
    sequence: { sequencer: LongestFirst },
    experimental: { fsModuleCache: true, fsModuleCachePath: openModuleCache() },
    projects: [
      {
        extends: true,
        test: {
          name: "unit",
          include: ["{src,server,scripts,soak,testing}/**/*.test.{ts,tsx}"],
          ...inNode,
        },
      },
      {
        extends: true,
        test: {
          name: "late",
          // What relies on an order fails here, since each phone's packets take a while of their own.
          env: { LATE_LINES: "250" },
          include: [
            "src/messaging/control/friends/*.test.ts",
            "src/services/session/{newestWord,serverCopy}.test.ts",
          ],
          ...inNode,
        },
      },
      {
        extends: true,
        test: {
          name: "e2e",
          include: ["e2e/**/*.test.ts"],
          globalSetup: ["e2e/harness/globalSetup.ts"],
          setupFiles: ["e2e/harness/setup.ts"],
          // After the unit tests: beside all those browsers these would hardly move, and miss their deadlines.
          sequence: { groupOrder: 1 },
          // A worker loads the server and the browsers' driver once, and not for each file.
          isolate: false,
          // Each step has a deadline of its own. Only a hang may end a test, not a busy machine.
          testTimeout: 600_000,
          hookTimeout: 120_000,
          expect: { poll: { timeout: 60_000 } },
        },
      },
    ],
  },
});

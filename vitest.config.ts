import { defineConfig } from "vitest/config";

const inNode = {
  setupFiles: ["testing/setup.ts"],
  // Only a hang may end a test, not a busy machine.
  testTimeout: 240_000,
  hookTimeout: 240_000,
  expect: { poll: { timeout: 30_000, interval: 20 } },
};

export default defineConfig({
  resolve: { tsconfigPaths: true },
  test: {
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
          // After the unit tests. Every phone is a browser of its own, so fewer keep all cores busy.
          sequence: { groupOrder: 1 },
          maxWorkers: "75%",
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

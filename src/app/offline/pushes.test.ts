/*
 * Loads the push code into a made-up service worker and looks at which notifications are left.
 * `beforeEach` catches the push handler as the module registers it, and `receive` feeds it events.
 * `shown` and `pages` are read anew at each call, so a test can swap them between pushes.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";

let takePush: (event: object) => void;
let shown: object[];
let pages: object[];

beforeEach(async () => {
  onTestFinished(() => void vi.unstubAllGlobals());
  [shown, pages] = [[], []];
  vi.stubGlobal("self", {
    addEventListener(type: string, run: typeof takePush) {
      if (type === "push") takePush = run;
    },
    clients: { matchAll: async () => pages },
    registration: {
      getNotifications: async () => shown,
      async showNotification(_title: string, options: object) {
        // Replaces the whole list, which is enough for one chat, whose notifications share a tag.
        shown = [options];
      },
    },
  });
  const words = { GroupMention: "You were mentioned", GroupMessage: "New message" };
  vi.stubGlobal("caches", { match: async () => Response.json({ account: "1", words }) });
  // A fresh module has its own queue and sound timer, and registers its handler with the `self`
  // stubbed above. Hence the import comes last.
  vi.resetModules();
  await import("./pushes");
});

async function receive(...types: string[]): Promise<void> {
  const work: Promise<unknown>[] = [];
  for (const type of types) {
    const push = { type, to: "1", chatId: "choir", title: "Choir" };
    // The events are handed over without waiting in between, as when a phone catches up on missed
    // pushes. The module's own queue has to keep them in order.
    takePush({
      data: { json: () => push },
      waitUntil: (part: Promise<unknown>) => work.push(part),
    });
  }
  await Promise.all(work);
}

test("a phone that hears of a mention and of what came after it at once tells of the mention", async () => {
  await receive("GroupMention", "GroupMessage");
  expect(shown).toMatchObject([{ body: "You were mentioned" }]);
});

test("a message is shown unless the window that has the app is in view", async () => {
  const windowOf = (visibilityState: string, hasApp: boolean) => ({
    url: "https://localhost/",
    visibilityState,
    postMessage(_message: unknown, [port]: MessagePort[] = []) {
      // A window without the app closes the port unanswered, so the worker learns of it only as
      // its wait of a second runs out.
      if (hasApp) port?.postMessage("this one");
      port?.close();
    },
  });
  pages = [windowOf("hidden", false), windowOf("visible", true)];
  await receive("GroupMessage");
  expect(shown).toEqual([]);
  // First the app is in a hidden window beside a visible one without it, then the visible one
  // stands alone. Neither shows the message by itself, so a notification is due.
  for (const others of [[windowOf("hidden", true)], []]) {
    shown = [];
    pages = [windowOf("visible", false), ...others];
    await receive("GroupMessage");
    expect(shown).toMatchObject([{ body: "New message" }]);
  }
});

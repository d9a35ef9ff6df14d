import { expect, onTestFinished, test, vi } from "vitest";

test("a phone that hears of a mention and of what came after it at once tells of the mention", async () => {
  onTestFinished(() => void vi.unstubAllGlobals());
  let takePush = (_event: object) => {};
  let shown: object[] = [];
  vi.stubGlobal("self", {
    addEventListener(type: string, run: typeof takePush) {
      if (type === "push") takePush = run;
    },
    clients: { matchAll: async () => [] },
    registration: {
      getNotifications: async () => shown,
      async showNotification(_title: string, options: object) {
        shown = [options];
      },
    },
  });
  const words = { GroupMention: "You were mentioned", GroupMessage: "New message" };
  vi.stubGlobal("caches", { match: async () => Response.json({ account: "1", words }) });
  await import("./pushes");

  const work: Promise<unknown>[] = [];
  for (const type of ["GroupMention", "GroupMessage"]) {
    const push = { type, to: "1", chatId: "choir", title: "Choir" };
    takePush({
      data: { json: () => push },
      waitUntil: (part: Promise<unknown>) => work.push(part),
    });
  }
  await Promise.all(work);
  expect(shown).toMatchObject([{ body: "You were mentioned" }]);
});

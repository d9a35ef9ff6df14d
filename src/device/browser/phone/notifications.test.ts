/*
 * Tests the browser's notifications against fake globals: subscribing to pushes, waiting for a tap
 * before asking, replacing shown notifications and handing over tapped ones. Each test sets up its
 * globals before it creates the notifications, and keeps the browser's state in local variables
 * that the fakes read and change.
 */
import { afterEach, expect, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { createNotifications } from "./notifications";

// Otherwise one test's fake navigator would still be there in the next.
afterEach(() => vi.unstubAllGlobals());

test("a phone on its first visit subscribes as soon as the service worker is there", async () => {
  let isActive = false;
  const pushManager = {
    getSubscription: async () => null,
    async subscribe() {
      // Subscribing before activation fails, so the test passes only if the code waits for `ready`
      // when no registration is found.
      if (!isActive) throw new DOMException("There is no active service worker", "AbortError");
      return { endpoint: "https://push.example.org/ada" };
    },
  };
  const registration = { pushManager };
  let activate = () => {};
  const ready = new Promise((resolve) => {
    activate = () => resolve(registration);
  });
  // The browser has given up the first one, for which a file didn't come.
  const getRegistration = async () => undefined;
  vi.stubGlobal("navigator", {
    serviceWorker: { addEventListener() {}, getRegistration, ready },
  });

  const token = createNotifications().subscribeToPushes("AAAA");
  setTimeout(() => {
    isActive = true;
    activate();
  }, 20);
  expect(await token).toContain("push.example.org/ada");
});

test("a question that nobody has asked for waits for a tap, and not for one at the lock", async () => {
  const page = new EventTarget();
  // Bound, because they are called as plain functions and would otherwise lose their target.
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  vi.stubGlobal("removeEventListener", page.removeEventListener.bind(page));
  vi.stubGlobal("Notification", { permission: "default" });
  const userActivation = { isActive: false };
  vi.stubGlobal("navigator", { userActivation });
  let isLocked = true;
  let isAskable = false;
  const waiting = createNotifications()
    .untilAskable(() => !isLocked)
    .then(() => {
      isAskable = true;
    });
  async function tap(): Promise<boolean> {
    userActivation.isActive = true;
    page.dispatchEvent(new Event("click"));
    // Lets the waiting promise's callbacks run before the flag is read.
    await delay(0);
    return isAskable;
  }
  // The tap at the lock is spent: unlocking alone doesn't count, and it takes a second tap.
  expect(await tap()).toBe(false);
  isLocked = false;
  expect(await tap()).toBe(true);
  await waiting;
});

function withWorker(registration: object): void {
  const serviceWorker = { addEventListener() {}, getRegistration: async () => registration };
  vi.stubGlobal("navigator", { serviceWorker });
}

test("a missed call takes the place of its ringing, of which a push has told", async () => {
  const showNotification = vi.fn();
  withWorker({ showNotification });
  const call = { type: "callOver", id: "7", isAudioCall: "true", isMissed: "true" } as const;
  const push = { ...call, to: "1", chatId: "chat", title: "", pushToken: "" };
  await createNotifications().show("Yarvo", "Missed voice call", { push });
  // The tag is the call's id, and the browser replaces a shown notification by a new one with the
  // same tag.
  expect(showNotification.mock.lastCall?.[1]).toMatchObject({ tag: "7", data: push });
});

test("a mention stays in view when another message comes after it", async () => {
  let shown: NotificationOptions[] = [];
  withWorker({
    getNotifications: async () => shown,
    async showNotification(_title: string, options: NotificationOptions) {
      // Each new notification takes the place of the last, so the list shows what a reader would
      // still see.
      shown = [options];
    },
  });
  const { show } = createNotifications();
  const push = { to: "1", chatId: "choir", title: "", pushToken: "" };
  await show("Yarvo", "You were mentioned", { push: { ...push, type: "GroupMention" } });
  await show("Yarvo", "New message", { push: { ...push, type: "GroupMessage" } });
  // Holds whether the later message is left out or shown again with the mention's text.
  expect(shown).toMatchObject([{ body: "You were mentioned" }]);
  // Same chat but another recipient, so the mention no longer holds its place.
  await show("Yarvo", "New message", { push: { ...push, type: "GroupMessage", to: "2" } });
  expect(shown).toMatchObject([{ body: "New message" }]);
});

test("each tapped notification is told once, also one that is tapped while the page still loads", async () => {
  let note: string | undefined;
  // The cached note is the only record of a tap, and deleting it is what makes the second take
  // come back empty.
  const match = async () => (note ? new Response(note) : undefined);
  const open = async () => ({
    async delete() {
      note = undefined;
    },
  });
  vi.stubGlobal("caches", { match, open });
  const worker = new EventTarget();
  vi.stubGlobal("navigator", { serviceWorker: worker });
  function tap(chatId: string): void {
    // Written before the message goes out, so that whoever reacts to it finds the note.
    note = JSON.stringify({ chatId });
    worker.dispatchEvent(Object.assign(new Event("message"), { data: "tapped", ports: [] }));
  }

  // Already there when the notifications are created, as after a tap that opened the page.
  note = JSON.stringify({ chatId: "opens the page" });
  const { takeTapped } = createNotifications();
  await delay(0);
  expect(await takeTapped()).toEqual({ chatId: "opens the page" });
  expect(await takeTapped()).toBeUndefined();

  // Starts without a note, so both taps that follow can reach it only while it is running.
  const later = createNotifications();
  await delay(0);
  tap("Ada");
  expect(await later.takeTapped()).toEqual({ chatId: "Ada" });
  tap("Ben");
  expect(await later.takeTapped()).toEqual({ chatId: "Ben" });
});

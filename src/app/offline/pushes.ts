// Shows what pushes tell, and remembers which of them was tapped. The build appends this to
// `serviceWorker.ts`, so no other part of it has these names, and nothing is imported but types.
import type { CallOverPush, CallPush, PushData, PushGuide } from "@/wire/push";

interface PushWork {
  waitUntil(work: Promise<unknown>): void;
}

interface PushEvents {
  push: PushWork & { data: { json(): PushData } | null };
  notificationclick: PushWork & { notification: Notification };
}

interface Page {
  url: string;
  visibilityState: DocumentVisibilityState;
  focus(): Promise<unknown>;
  postMessage(message: unknown, ports?: MessagePort[]): void;
}

declare const self: {
  registration: ServiceWorkerRegistration;
  clients: {
    matchAll(options: { type: "window"; includeUncontrolled: true }): Promise<Page[]>;
    openWindow(address: string): Promise<unknown>;
  };
  addEventListener<Type extends keyof PushEvents>(
    type: Type,
    run: (event: PushEvents[Type]) => void,
  ): void;
};

/** Kept by the page: `device/browser/phone/pushes.ts`. It knows the person's language and lock. */
const PUSH_CACHE = "pushes";
const PUSH_GUIDE = "/push-guide";
const PUSH_TAP = "/push-tap";
const APP_NAME = "Yarvo";
const APP_ICON = "/icons/app-icon-192.png";
const QUIET_FOR_MS = 15_000;
const ANSWERS_WITHIN_MS = 1000;
const RINGING = [600, 400, 600, 400, 600, 400, 600];

/** One window has the app. The others only say so, and don't answer. */
function ownerAmong(pages: readonly Page[]): Promise<Page | undefined> {
  return new Promise((resolve) => {
    setTimeout(resolve, ANSWERS_WITHIN_MS);
    for (const page of pages) {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve(page);
      page.postMessage("who has the app?", [port2]);
    }
  });
}

/** The questions and the privacy policy stand in windows of their own, which tell of nothing. */
async function openPages(): Promise<Page[]> {
  const windows = await self.clients.matchAll({ type: "window", includeUncontrolled: true });
  return windows.filter(({ url }) => new URL(url).pathname === "/");
}

/** The app's window. */
async function pageOfApp(pages: readonly Page[]): Promise<Page | undefined> {
  return pages.length > 1 ? ownerAmong(pages) : pages[0];
}

interface Notice {
  title: string;
  text: string | undefined;
  /** A notification replaces the last with the same tag. */
  tag: string;
  more?: NotificationOptions & { renotify?: boolean; vibrate?: number[] };
}

function noticeOfCall(push: CallPush | CallOverPush, words: PushGuide["words"]): Notice {
  const { type, id: tag, isAudioCall } = push;
  const kind = isAudioCall === "true" ? "AudioCall" : "VideoCall";
  if (type === "callOver") {
    const text = push.isMissed === "true" ? words[`missed${kind}`] : "";
    return { title: push.title, text, tag };
  }
  const more = { requireInteraction: true, renotify: true, vibrate: RINGING };
  return { title: push.callerName, text: words[kind], tag, more };
}

let lastSoundAt = 0;

/** Of messages that come shortly after each other, only the first makes a sound. */
function takeSound(): boolean {
  const now = Date.now();
  if (now - lastSoundAt < QUIET_FOR_MS) return false;
  lastSoundAt = now;
  return true;
}

function noticeOf(push: PushData, words: PushGuide["words"]): Notice {
  if (push.type === "call" || push.type === "callOver") return noticeOfCall(push, words);
  const text = words[push.type] ?? words.Message;
  if (push.type === "DEVICE_CHANGED") return { title: "", text, tag: push.type };
  const more = takeSound() ? { renotify: true } : { silent: true };
  return { title: push.title, text, tag: push.chatId, more };
}

async function showPush(push: PushData): Promise<void> {
  const page = await pageOfApp(await openPages());
  page?.postMessage({ push });
  // An app that is in front shows the message by itself. A window that is left alone may still say that another has it.
  if (page?.visibilityState === "visible" && (await ownerAmong([page]))) return;
  const kept = await caches.match(PUSH_GUIDE, { cacheName: PUSH_CACHE });
  const guide: PushGuide | undefined = await kept?.json();
  if (guide?.account !== push.to) return;

  const { title, text = "", tag, more } = noticeOf(push, guide.words);
  const isOver = push.type === "callOver" && push.isMissed === "false";
  if (push.type === "DEVICE_CHANGED") {
    // The others name people, and lead nowhere any more.
    for (const shown of await self.registration.getNotifications()) shown.close();
  }
  const [last] = await self.registration.getNotifications({ tag });
  // Keeps a mention visible when another message comes after it.
  const isMention = last?.data.type === "GroupMention" && last.data.to === push.to;
  const said = isMention ? last : { body: text, data: push };
  await self.registration.showNotification(title || APP_NAME, {
    ...{ body: said.body, tag, icon: APP_ICON, data: said.data, silent: isOver, ...more },
  });
  // Browsers want every push to show something, so this notification takes the place of the others and is closed at once.
  // After an erasure the tag is empty, which stands for all of them.
  if (!isOver) return;
  for (const shown of await self.registration.getNotifications({ tag })) shown.close();
}

async function noteTap(push: unknown): Promise<void> {
  await (await caches.open(PUSH_CACHE)).put(PUSH_TAP, new Response(JSON.stringify(push)));
}

async function followPush(push: unknown): Promise<void> {
  // A full phone opens the app all the same, though not where the notification leads.
  await noteTap(push).catch(() => {});
  const pages = await openPages();
  // A busy one doesn't answer in time. Yet another window would only say that the app is open elsewhere.
  const page = (await pageOfApp(pages)) ?? pages[0];
  if (!page) {
    await self.clients.openWindow("/");
    return;
  }
  await page.focus();
  page.postMessage("tapped");
}

/**
 * Pushes that a phone has missed come all at once, so they take turns: each looks at what the one
 * before has shown.
 */
let showing = Promise.resolve();

self.addEventListener("push", (event) => {
  const push = event.data?.json();
  if (!push) return;
  const show = () => showPush(push);
  showing = showing.then(show, show);
  event.waitUntil(showing);
});

self.addEventListener("notificationclick", (event) => {
  event.notification.close();
  event.waitUntil(followPush(event.notification.data));
});

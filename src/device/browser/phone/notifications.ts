import type { PushData } from "@/wire/push";
import { createListeners } from "../../shared/listeners";
import type { Notifications } from "../../types";
import * as pushes from "./pushes";

const STATES = { default: -1, denied: 0, granted: 1 } as const;
const ICON = "/icons/app-icon-192.png";
const isOffered = () => "Notification" in globalThis;
const registration = () => navigator.serviceWorker?.getRegistration();

/** The tap that has opened the page is read at once: amid the start of the engines that would take long. */
function createTapNote() {
  let ahead: Promise<unknown> | undefined = pushes.readTapped();
  // Whoever takes the tap asks again.
  ahead.catch(() => {});
  let forgotten = Promise.resolve();
  const peek = async () => ahead?.catch(() => undefined);
  return {
    hasChanged(): void {
      ahead = undefined;
    },
    peek,
    async take(): Promise<unknown> {
      await forgotten;
      const early = await peek();
      const isEarly = early !== undefined && ahead !== undefined;
      ahead = undefined;
      const tapped = isEarly ? early : await pushes.readTapped();
      if (tapped === undefined) return undefined;
      const forgetting = pushes.forgetTapped();
      // The chat doesn't wait for that. If it fails, the next start leads there once more.
      if (isEarly) forgotten = forgetting.catch(() => {});
      else await forgetting;
      return tapped;
    },
  };
}

/** The service worker's (`app/offline/pushes.ts`): whatever comes later takes the place of what that has shown. */
function tagOf(push: PushData): string {
  if (push.type === "call" || push.type === "callOver") return push.id;
  return "chatId" in push ? push.chatId : push.type;
}

async function close(which?: GetNotificationOptions): Promise<void> {
  const shown = await (await registration())?.getNotifications?.(which);
  for (const notification of shown ?? []) notification.close();
}

export function createNotifications(): Notifications {
  const [arrivals, taps] = [createListeners<unknown>(), createListeners()];
  const tapNote = createTapNote();
  // From the service worker: `app/offline/pushes.ts`.
  navigator.serviceWorker?.addEventListener("message", ({ data, ports }) => {
    // It asks which window has the app.
    ports[0]?.postMessage("this one");
    if (data === "tapped") {
      tapNote.hasChanged();
      taps.tell();
    } else if (typeof data === "object" && data && "push" in data) arrivals.tell(data.push);
  });

  const checkPermission = () => (isOffered() ? STATES[Notification.permission] : 0);

  return {
    checkPermission,
    untilAskable: (mayAsk) =>
      new Promise((resolve) => {
        function look(): void {
          const isTapped = navigator.userActivation?.isActive ?? true;
          if (checkPermission() === STATES.default && !(isTapped && mayAsk())) return;
          removeEventListener("click", look, true);
          resolve();
        }
        addEventListener("click", look, true);
        look();
      }),
    async requestPermission() {
      if (isOffered()) await Notification.requestPermission();
      // Safari says "denied" where it has only shown no question.
      return checkPermission();
    },

    getPushToken: async () => pushes.currentToken(await registration()),
    // On a first visit the worker is still fetching the release, perhaps for the second time, and takes no subscription
    // before.
    subscribeToPushes: async (key) => pushes.subscribe(await navigator.serviceWorker?.ready, key),
    allowPushes: pushes.allow,
    silencePushes: async () => pushes.silence(await registration()),
    takeTapped: tapNote.take,
    peekTapped: tapNote.peek,
    onPush: arrivals.add,
    onTapped: taps.add,

    async show(title, body, { push, isQuiet: silent = false } = {}) {
      const worker = await registration();
      const tag = push ? tagOf(push) : title;
      const [last] = (await worker?.getNotifications?.({ tag })) ?? [];
      // As the service worker does: a mention stays in view when another message comes after it.
      const isMention = last?.data?.type === "GroupMention" && last.data.to === push?.to;
      const said = isMention ? { body: last.body, data: last.data } : { body, data: push };
      const requireInteraction = push?.type === "call";
      const more = { icon: ICON, tag, silent, requireInteraction };
      await worker?.showNotification(title, { ...said, ...more });
    },

    takeBack: (tag) => close({ tag }),

    clearPendingNotifcations: () => close(),

    async setBadgeCount(count) {
      try {
        await navigator.setAppBadge?.(count);
      } catch (error) {
        // Some phones tie the badge to the permission for notifications.
        if (!(error instanceof DOMException && error.name === "NotAllowedError")) throw error;
      }
    },
  };
}

/** A phone that subscribes to a push service on this machine, and takes what arrives there. */
import type { TestPushService } from "@testing/network/pushService";
import type { CDPSession } from "playwright-core";
import { expect } from "vitest";
import { BLANK_PATH, type Phone, type World } from "../harness";

const NO_APP = "about:blank";

/** Runs in the page: the browser's own push service can't be reached from here. */
function standIn(token: string): void {
  const key = "test push key";
  const stored = () => localStorage.getItem(key);
  const subscription = () => ({
    options: { applicationServerKey: Uint8Array.from(JSON.parse(stored() ?? "[]")).buffer },
    toJSON: () => JSON.parse(token),
    unsubscribe: async () => localStorage.removeItem(key),
  });
  Object.assign(PushManager.prototype, {
    getSubscription: async () => (stored() ? subscription() : null),
    async subscribe({ applicationServerKey }: { applicationServerKey: Uint8Array }) {
      localStorage.setItem(key, JSON.stringify([...applicationServerKey]));
      return subscription();
    },
  });
}

/** Runs in the service worker: how many pushes it has dealt with. */
function pushesDone(): number {
  interface Event {
    type: string;
    waitUntil(work: Promise<unknown>): void;
  }
  const scope = globalThis as unknown as { done?: number; ExtendableEvent: { prototype: Event } };
  if (scope.done === undefined) {
    let done = 0;
    const { prototype } = scope.ExtendableEvent;
    const { waitUntil } = prototype;
    prototype.waitUntil = function (work) {
      waitUntil.call(this, work);
      const count = () => {
        if (this.type === "push") scope.done = ++done;
      };
      work.then(count, count);
    };
    scope.done = done;
  }
  return scope.done;
}

/** Runs in the service worker, and resolves once that has followed the tap. */
async function tapNotification(): Promise<void> {
  const { registration } = self as unknown as { registration: ServiceWorkerRegistration };
  const [notification] = await registration.getNotifications();
  const work: Promise<unknown>[] = [];
  const event = Object.assign(new Event("notificationclick"), {
    notification,
    waitUntil: (part: Promise<unknown>) => work.push(part),
  });
  dispatchEvent(event);
  await Promise.all(work);
}

async function registrationIdOf(browser: CDPSession, { origin }: Phone): Promise<string> {
  const known = new Promise<string>((resolve) => {
    browser.on("ServiceWorker.workerRegistrationUpdated", ({ registrations }) => {
      const own = registrations.find(({ scopeURL }) => scopeURL === `${origin}/`);
      if (own) resolve(own.registrationId);
    });
  });
  await browser.send("ServiceWorker.enable");
  return known;
}

export async function openNotifiedPhone(world: World, name: string, service: TestPushService) {
  const phone = await world.phone(name, { notifications: true, tone: 1000, path: BLANK_PATH });
  await phone.page.context().addInitScript(standIn, service.subscribe(name));
  await phone.open();
  let taken = 0;

  return {
    phone,

    /** Resolves once the server can send to the phone. */
    registered: (number: string) =>
      expect
        .poll(() => {
          const devices = world.server.store.devices.holding(number);
          return devices.some((device) => world.server.store.pushAddresses.find(device));
        })
        .toBe(true),

    /** The app is closed, and the browser lives on. */
    closeApp: () => phone.page.goto(NO_APP),

    isSubscribed: () =>
      phone.page.evaluate(async () => {
        const registration = await navigator.serviceWorker.ready;
        return (await registration.pushManager.getSubscription()) !== null;
      }),

    /**
     * Stops the clock, so that however slow the machine is, pushes that arrive from now on arrive
     * at the same moment.
     */
    stopClock: () =>
      phone.page
        .context()
        .serviceWorkers()
        .at(-1)
        ?.evaluate(() => {
          const now = Date.now();
          Date.now = () => now;
        }),

    /** Hands the next push, or this one, to the service worker. Resolves once that has dealt with it. */
    async receive(push?: object): Promise<void> {
      if (!push) await expect.poll(() => service.to(name).length).toBeGreaterThan(taken);
      const data = JSON.stringify(push ?? service.to(name)[taken++]);
      const browser = await phone.page.context().newCDPSession(phone.page);
      const registrationId = await registrationIdOf(browser, phone);
      const worker = phone.page.context().serviceWorkers().at(-1);
      const before = await worker?.evaluate(pushesDone);
      await browser.send("ServiceWorker.deliverPushMessage", {
        ...{ origin: phone.origin, registrationId, data },
      });
      // A page of the app that was opened meanwhile would be taken for the app itself.
      await expect.poll(() => worker?.evaluate(pushesDone)).not.toBe(before);
    },

    /** What lies in the phone's list of notifications. To be asked while the app is closed. */
    async shown(): Promise<string[]> {
      await phone.open(BLANK_PATH);
      const notices = await phone.page.evaluate(async () => {
        const registration = await navigator.serviceWorker.ready;
        return (await registration.getNotifications()).map(
          ({ title, body, silent }) => `${title}: ${body}${silent ? " (silent)" : ""}`,
        );
      });
      await phone.page.goto(NO_APP);
      return notices;
    },

    /** Taps the one notification, and opens the window that the service worker then asks for. */
    async tap(): Promise<void> {
      await phone.open(BLANK_PATH);
      const worker = phone.page.context().serviceWorkers().at(-1);
      // Nothing but a person's own tap may open a window.
      await worker?.evaluate(() => {
        const asked: string[] = [];
        const openWindow = async (address: string) => void asked.push(address);
        Object.assign(self, { asked });
        Object.assign(Reflect.get(self, "clients"), { matchAll: async () => [], openWindow });
      });
      await worker?.evaluate(tapNotification);
      const address = await worker?.evaluate((): string => {
        for (const name of ["matchAll", "openWindow"]) {
          Reflect.deleteProperty(Reflect.get(self, "clients"), name);
        }
        return Reflect.get(self, "asked").at(0);
      });
      await phone.open(address);
    },

    /** The app goes on behind another one, and its browser says so too, of this window alone. */
    async hideApp(page = phone.page): Promise<void> {
      await phone.hide(page);
      // The browser goes on naming a window by the address that it was opened with.
      const opened = await page.evaluate(() => performance.getEntriesByType("navigation")[0]?.name);
      const worker = phone.page.context().serviceWorkers().at(-1);
      await worker?.evaluate((hidden) => {
        const { prototype } = Reflect.get(self, "WindowClient");
        Object.defineProperty(prototype, "visibilityState", {
          get(this: { url: string }) {
            return this.url === hidden ? "hidden" : "visible";
          },
        });
        // Only a person's own tap may bring the app to the front.
        prototype.focus = async () => undefined;
      }, opened);
    },

    /** Taps the one notification of the hidden app, which comes back to the front. */
    async tapWhileHidden(): Promise<void> {
      await phone.page.context().serviceWorkers().at(-1)?.evaluate(tapNotification);
      await phone.bringBack();
    },
  };
}

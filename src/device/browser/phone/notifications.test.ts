import { afterEach, expect, test, vi } from "vitest";
import { createNotifications } from "./notifications";

afterEach(() => vi.unstubAllGlobals());

test("a phone on its first visit subscribes as soon as the service worker is there", async () => {
  let isActive = false;
  const pushManager = {
    getSubscription: async () => null,
    async subscribe() {
      if (!isActive) throw new DOMException("There is no active service worker", "AbortError");
      return { endpoint: "https://push.example.org/ada" };
    },
  };
  const registration = { pushManager };
  let activate = () => {};
  const ready = new Promise((resolve) => {
    activate = () => resolve(registration);
  });
  const getRegistration = async () => registration;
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

/** The page's half of what the service worker does with pushes (`app/offline/pushes.ts`). */
import { fromBase64 } from "@/wire/bytes";
import { ExpectedError } from "@/wire/expected";
import type { PushGuide } from "@/wire/push";

const CACHE = "pushes";
const GUIDE = "/push-guide";
const TAP = "/push-tap";

type Registration = ServiceWorkerRegistration | undefined;

/**
 * Server keys come in the alphabet for URLs: "a-b_" becomes "a+b/".
 */
const fromBase64Url = (text: string) => fromBase64(text.replaceAll("-", "+").replaceAll("_", "/"));

/**
 * Typed arrays are compared by their text, as in "4,17,9". A missing key becomes "null", which no
 * list of bytes equals, so it counts as another key.
 */
const isSame = (one: ArrayBuffer | null, other: Uint8Array) =>
  String(one && new Uint8Array(one)) === String(other);

export async function currentToken(registration: Registration): Promise<string | undefined> {
  const subscription = await registration?.pushManager?.getSubscription();
  return subscription ? JSON.stringify(subscription) : undefined;
}

export async function subscribe(registration: Registration, serverKey: string): Promise<string> {
  if (!registration?.pushManager) throw new ExpectedError("This browser has no push service");
  const applicationServerKey = fromBase64Url(serverKey);
  const known = await registration.pushManager.getSubscription();
  // A subscription made for a server that has since lost its keys takes nothing from this one.
  if (known && !isSame(known.options.applicationServerKey, applicationServerKey)) {
    // A browser refuses a second subscription with another key as long as the first exists.
    await known.unsubscribe();
  }
  try {
    const options = { userVisibleOnly: true, applicationServerKey };
    // With an unchanged key the browser hands back the subscription that it has, so the token
    // stays the same. `currentToken` gives it in the same form.
    return JSON.stringify(await registration.pushManager.subscribe(options));
  } catch (cause) {
    // A refused permission for notifications ends here as well.
    throw new ExpectedError("The browser's push service can't be used", { cause });
  }
}

export async function allow(guide: PushGuide): Promise<void> {
  await (await caches.open(CACHE)).put(GUIDE, new Response(JSON.stringify(guide)));
}

export async function silence(registration: Registration): Promise<void> {
  // The guide and a tap not yet taken go together. They go first, so they are gone even if the
  // browser then fails to unsubscribe.
  if ("caches" in globalThis) await caches.delete(CACHE);
  await (await registration?.pushManager?.getSubscription())?.unsubscribe();
}

export async function readTapped(): Promise<unknown> {
  if (!("caches" in globalThis)) return undefined;
  // Matching by name doesn't create the cache, as opening it would. Without a tap the result is
  // undefined.
  return (await caches.match(TAP, { cacheName: CACHE }))?.json();
}

export async function forgetTapped(): Promise<void> {
  await (await caches.open(CACHE)).delete(TAP);
}

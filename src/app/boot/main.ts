// The page's entry. Every floor reads the device's stores while it loads, so they are filled first.
import { languageTag, loadedLocale, loadLocale } from "@/assets/locales/languages";
import { prefService, prefs } from "@/core/prefs";
import { device, installDevice } from "@/device";
import { missingCapabilities, openBrowserDevice } from "@/device/browser";
import { DatabaseOpenError, type OpenFailure } from "@/device/errors";
import { showStartNotice } from "./splash";

async function boot(): Promise<void> {
  const missing = missingCapabilities();
  if (missing.length > 0) {
    const list = new Intl.ListFormat("en-GB").format(missing);
    showStartNotice(`Yarvo can’t run here. It needs ${list}. Try a current browser.`, {
      canRetry: false,
    });
    return;
  }
  installDevice(await openBrowserDevice());
  // The region picks the servers, which are fixed as the first floor loads.
  prefs.localRegion.set(device.info.getLocalRegion());
  await readTexts();
  const { startApp } = await import("../start");
  await startApp();
}

/** Without its table, as after a first start offline, the app speaks English. */
async function readTexts(): Promise<void> {
  try {
    await loadLocale(prefService.getDefaultLanguage());
  } catch (error) {
    console.warn("The texts in this phone's language couldn't be loaded.", error);
  }
  document.documentElement.lang = languageTag(loadedLocale().code);
}

const ADVICE: Partial<Record<OpenFailure, string>> = {
  "another-tab": "Yarvo is already open in another window. Close that one, then try again.",
  refused:
    "This window doesn’t let Yarvo store anything. If it is a private window, open Yarvo in an ordinary one; otherwise allow this site to store data.",
};

function explain(error: unknown): string {
  const advice = error instanceof DatabaseOpenError && ADVICE[error.reason];
  if (advice) return advice;
  const reason = error instanceof Error ? error.message : String(error);
  return `Yarvo couldn’t start. Nothing was erased. (${reason})`;
}

boot().catch((error: unknown) => showStartNotice(explain(error), { canRetry: true }));

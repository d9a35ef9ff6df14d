// Every floor reads the device's stores while it loads, so they are filled first.
import { boot as english } from "@/assets/locales/en/boot";
import { languageTag, loadedLocale, loadLocale } from "@/assets/locales/languages";
import { format } from "@/core/helpers/text";
import { prefService, prefs } from "@/core/prefs";
import { shelfOf } from "@/core/prefs/shelves";
import { openDatabaseAhead } from "@/db/engine/ahead";
import { device, installDevice } from "@/device";
import { missingCapabilities, openBrowserDevice, systemLanguage, WISHES } from "@/device/browser";
import { DatabaseOpenError, type OpenFailure } from "@/device/errors";
import { setSlowNotice, showStartNotice } from "./splash";

/**
 * Loads the page anew, to take the app over from another window. The wish waits in the page's entry in the history:
 * so the address stays, and a link in it.
 */
function startWith(wish: (typeof WISHES)[number]): void {
  history.replaceState(wish, "");
  location.reload();
}

async function fillStores(): Promise<void> {
  const wish = WISHES.find((it) => it === history.state);
  if (wish) history.replaceState(null, "");
  const missing = missingCapabilities();
  if (missing.length > 0) {
    const list = new Intl.ListFormat("en-GB").format(missing);
    showStartNotice(`Yarvo can’t run here. It needs ${list}. Try a current browser.`);
    return;
  }
  try {
    installDevice(await openBrowserDevice({ wish, shelfOf }));
  } catch (error) {
    // The language that was chosen is out of reach too.
    await readTexts(systemLanguage());
    throw error;
  }
  openDatabaseAhead().catch(reportError);
  // The region picks the servers, which are fixed as the first floor loads.
  prefs.localRegion.set(device.info.getLocalRegion());
  await readTexts(prefService.getDefaultLanguage());
  setSlowNotice(textOf("STILL_LOADING"), textOf("TRY_AGAIN"));
  // Beside all that follows. After a failure `startApp` has them read anew.
  device.settings.whenComplete().catch(() => {});
  const { startApp } = await import("../start");
  await startApp();
}

/** Without its table, as after a first start offline, the app speaks English. */
async function readTexts(language: string): Promise<void> {
  try {
    await loadLocale(language);
  } catch (error) {
    console.warn("The texts in this phone's language couldn't be loaded.", error);
  }
  document.documentElement.lang = languageTag(loadedLocale().code);
}

const textOf = (key: keyof typeof english) => loadedLocale().table?.[key] ?? english[key];

const ADVICE: Partial<Record<OpenFailure, keyof typeof english>> = {
  refused: "WINDOW_STORES_NOTHING",
};

function tellFailure(error: unknown): void {
  const failure = error instanceof DatabaseOpenError ? error.reason : undefined;
  if (failure === "another-tab") {
    showStartNotice(textOf("OPEN_IN_OTHER_WINDOW"), textOf("USE_IT_HERE"), () =>
      startWith("give way"),
    );
  } else if (failure === "in-call") {
    showStartNotice(textOf("IN_CALL_IN_OTHER_WINDOW"), textOf("END_CALL"), () =>
      startWith("hang up and give way"),
    );
  } else {
    const advice = failure && ADVICE[failure];
    const reason = error instanceof Error ? error.message : String(error);
    showStartNotice(format(textOf(advice || "APP_NOT_STARTED"), reason), textOf("TRY_AGAIN"));
  }
}

export const boot = () => fillStores().catch(tellFailure);

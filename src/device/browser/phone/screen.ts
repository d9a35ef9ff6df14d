import { UnreachableError } from "@/wire/expected";
import { isDiskFull } from "../../errors";
import { createListeners } from "../../shared/listeners";
import type { AppStateSource, Screen, Settings } from "../../types";
import { darkScheme } from "./info";
import { keepAwake } from "./keepAwake";
import { whenStored } from "./releases";

/** At this address the service worker lets a newer release in, in place of the one that it keeps. */
const UPDATE = "/?update";
/** A file that only the service worker hands out. */
const OF_THE_WORKER = "/manifest.webmanifest";

const registered = async () => navigator.serviceWorker?.getRegistration();

const isNextReleaseHere = async () => Boolean((await registered())?.waiting);

async function fetchRelease(): Promise<void> {
  const registration = await registered();
  if (!registration) return;
  try {
    await registration.update();
    const { installing } = registration;
    if (installing) await whenStored(installing);
  } catch (cause) {
    // A release that was fetched earlier can start without a line too.
    if (!registration.waiting) {
      if (isDiskFull(cause)) throw cause;
      throw new UnreachableError("The newest release couldn't be fetched", { cause });
    }
  }
}

export function createScreen(appState: AppStateSource, settings: Settings): Screen {
  const root = document.documentElement;
  const kills = createListeners();
  let isWanted = false;

  function blankWhileHidden(): void {
    root.style.opacity = isWanted && appState.current() === "background" ? "0" : "";
  }
  appState.onChange(blankWhileHidden);

  // A failed write has been reported to `onWriteFailure`, and must not keep the app from going.
  const saveWhatCanBe = () => Promise.allSettled([settings.flush()]);

  /** It may have to let another release in, and a browser asks it for the page only while it runs. */
  async function wakeServiceWorker(): Promise<void> {
    if (navigator.serviceWorker?.controller) await fetch(OF_THE_WORKER);
  }

  return {
    disableScreenShot(wanted) {
      isWanted = wanted;
      blankWhileHidden();
    },
    captureProtection: () => ({ status: "unsupported", isWanted }),
    onScreenshotTaken: () => () => {},
    keepAwake,
    setThemeColor(color) {
      for (const meta of document.querySelectorAll('meta[name="theme-color"]')) meta.remove();
      const meta = document.createElement("meta");
      document.head.append(Object.assign(meta, { name: "theme-color", content: color }));
    },
    onColorSchemeChange(listener) {
      const query = darkScheme();
      const tell = () => listener(query.matches ? "dark" : "light");
      query.addEventListener("change", tell);
      return () => query.removeEventListener("change", tell);
    },
    async restart() {
      await Promise.allSettled([saveWhatCanBe(), wakeServiceWorker()]);
      // Whatever the browser answers, the app has to start again.
      if (await isNextReleaseHere().catch(() => false)) location.replace(UPDATE);
      else location.reload();
      // The page runs on for a moment.
      await new Promise(() => {});
    },
    fetchRelease,
    isNextReleaseHere,
    async killApp() {
      await saveWhatCanBe();
      kills.tell();
    },
    onKillApp: kills.add,
  };
}

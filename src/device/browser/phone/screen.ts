import { createListeners } from "../../shared/listeners";
import type { AppStateSource, Screen, Settings } from "../../types";
import { darkScheme } from "./info";
import { keepAwake } from "./keepAwake";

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
      await saveWhatCanBe();
      location.reload();
    },
    async killApp() {
      await saveWhatCanBe();
      kills.tell();
    },
    onKillApp: kills.add,
  };
}

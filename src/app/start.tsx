import "@/assets/styles/index.css";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { showMessage } from "@/core/alerts";
import { isAppLocked } from "@/core/appLock";
import { inBackground, logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { onChoiceLost, prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { applyTheme } from "@/core/theme/applyTheme";
import { noteActivity } from "@/core/time/idle";
import { device } from "@/device";
import { provideShellPorts } from "@/ui/shell/ports";
import { showLastNotice } from "./boot/splash";
import { ClosedPage } from "./ClosedPage";
import { reportStoredCrashes, watchForCrashes } from "./crash/crashReports";
import { firstScreenShown, revealApp } from "./firstScreen";
import { loadEngines } from "./loadEngines";
import { keepReleaseOffline } from "./offline/release";
import { openDatabase } from "./openDatabase";
import { RootApp } from "./RootApp";
import { isFirstVisit } from "./startup/firstVisit";
import { wireViews } from "./views";
import { routes } from "./views/routes";
import { tabs } from "./views/tabs";

function drawApp(): void {
  const container = document.getElementById("root");
  if (!container) throw new Error("The page has no root");
  const root = createRoot(container, {
    // A view's boundary shows a way on; a fault is reported all the same.
    onCaughtError: (error) => logFailure("Drawing a view", error),
    onUncaughtError(error) {
      reportError(error);
      showLastNotice(translateText("SCREEN_FAILED"), translateText("TRY_AGAIN"));
    },
  });
  // Still in the script's own task: so the browser keeps what this calls compiled, for later starts.
  flushSync(() => root.render(<RootApp />));
  device.screen.onKillApp(() => root.render(<ClosedPage />));
}

/** On a first visit the line goes to the start page, then to the sign-up, and then to the engine. */
async function letSignUpLoad(): Promise<void> {
  await firstScreenShown();
  // A screen that didn't load says so when it is opened.
  await Promise.allSettled([routes.registerNumberScreen?.view.load()]);
}

/** Where the sign-up ends: home would open there with an empty page. */
async function letFirstTabLoad(): Promise<void> {
  await Promise.allSettled([tabs.friendsNRequests.view.load()]);
}

const NOT_SAVED_PAUSE_MS = 60_000;
let notSavedToldAt = -NOT_SAVED_PAUSE_MS;

/** A draft is stored again and again while it is typed, so several failures make one notice. */
function tellNotSaved(): void {
  if (performance.now() - notSavedToldAt < NOT_SAVED_PAUSE_MS) return;
  notSavedToldAt = performance.now();
  showMessage(translateText("SETTINGS_NOT_SAVED"));
}

/** Up to the root stack, whose first screen takes it from there. */
export async function startApp(): Promise<void> {
  watchForCrashes();
  applyTheme(globalState.theme);
  const lastUser = prefs.currentUser.get();
  globalState.currentUserDebugLogsEnabled = prefs.enableDebugLogs.of(lastUser).get();
  prefs.isPinVerified.set(false);
  onChoiceLost(tellNotSaved);
  provideShellPorts({ hideSplash: revealApp, loadEngines });
  wireViews();
  for (const type of ["pointerdown", "keydown", "input", "wheel"]) {
    addEventListener(type, noteActivity, { capture: true, passive: true });
  }

  drawApp();
  inBackground("Reading the friends' and chats' settings", device.settings.whenComplete());
  const isFirst = isFirstVisit();
  if (isFirst) await letSignUpLoad();
  await openDatabase();
  if (isFirst) void letFirstTabLoad();

  await firstScreenShown();
  if (isAppLocked()) await (await import("./startup/nobodyWaits")).nobodyWaits();
  inBackground("Keeping the app for offline starts", keepReleaseOffline());
  inBackground("Reporting earlier crashes", reportStoredCrashes());
}

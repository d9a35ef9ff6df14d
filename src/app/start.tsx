import "@/assets/styles/index.css";
import { inBackground } from "@/core/debugLog";
import { prefService } from "@/core/prefs";
import { applyTheme } from "@/core/theme/applyTheme";
import { hideSplash } from "./boot/splash";
import { keepReleaseOffline } from "./offline/release";

export async function startApp(): Promise<void> {
  applyTheme(prefService.getColorScheme());
  hideSplash();
  inBackground("Keeping the app for offline starts", keepReleaseOffline());
}

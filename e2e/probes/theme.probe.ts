import { prefs } from "@/core/prefs";
import type { ThemeName } from "@/core/theme/themeName";
import { device } from "@/device";

/** What the settings do before they start the app anew. */
export async function chooseTheme(theme: ThemeName): Promise<void> {
  prefs.colorScheme.set(theme);
  await device.settings.flush();
}

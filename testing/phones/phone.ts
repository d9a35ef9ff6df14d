import { vi } from "vitest";
import { english } from "@/assets/locales";
import type { Device } from "@/device";

let loading: Promise<unknown> = Promise.resolve();

/**
 * Loads the app's modules afresh on `device`, so that one test can hold several phones, each with its
 * own services. `load` imports and returns all that the test needs: whatever is imported after it has
 * returned belongs to the phone that was loaded last.
 */
export function loadPhone<Modules>(device: Device, load: () => Promise<Modules>): Promise<Modules> {
  const loadAlone = async () => {
    vi.resetModules();
    (await import("@/device")).installDevice(device);
    await (await import("@/assets/locales/languages")).loadLocale(device.info.getDefaultLanguage());
    (await import("@/core/texts")).addEnglish(english);
    return load();
  };
  const loaded = loading.then(loadAlone, loadAlone);
  loading = loaded;
  return loaded;
}

import { inBackground } from "@/core/debugLog";
import { device } from "@/device";

/** Quick changes of one setting are sent as one. */
const SAVE_DELAY_MS = 800;

/** Takes the last of a setting's quick changes, and takes it at once when the app is left, since that may end it. */
export function createLateSteps() {
  const waiting = new Map<string, () => void>();
  return {
    isWaiting: (setting: string) => waiting.has(setting),
    plan(setting: string, save: () => Promise<void>): void {
      waiting.get(setting)?.();
      const timer = setTimeout(begin, SAVE_DELAY_MS);
      const stop = device.appState.onChange((state) => {
        if (state === "background") begin();
      });
      function callOff(): void {
        clearTimeout(timer);
        stop();
        waiting.delete(setting);
      }
      function begin(): void {
        callOff();
        inBackground("Saving a backup setting", save());
      }
      waiting.set(setting, callOff);
    },
  };
}

import { device } from "@/device";
import { isShut, subscribeToLock } from "./appLock";
import { allOf } from "./events";

/** Whatever the screens say is read by nobody: a lock covers them, or the app was left. */
export const isOutOfSight = (): boolean => isShut() || device.appState.current() === "background";

/** Also tells of changes that leave the answer as it was. */
export function watchSight(listener: () => void): () => void {
  return allOf(device.appState.onChange(listener), subscribeToLock(listener));
}

/** For people who want no push service: while the app stays open in the background, it asks the server by itself. */
import { apiService } from "@/api";
import { isEmptyAppOpen } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { device } from "@/device";

const LOOK_EVERY_MS = 5 * 60_000;
const APP_NAME = "Yarvo";

/** The newest messages that the person was told of, among two people and in groups. */
let told: readonly number[] = [];

export async function look(): Promise<void> {
  const { userNumber, nDeliveryType } = corvelService.get();
  if (!userNumber || nDeliveryType !== "slow" || isEmptyAppOpen()) return;
  const waiting = (await apiService.getWaitingNews()).split(".").map(Number);
  const isInBackground = device.appState.current() === "background";
  // Once the newest message has been erased or read elsewhere, an older one is the newest, and that is no news.
  const isNews = waiting.some((newest, index) => newest > (told[index] ?? 0));
  if (!isNews || !isInBackground || isEmptyAppOpen()) return;
  told = waiting.map((newest, index) => Math.max(newest, told[index] ?? 0));
  await device.notifications.show(APP_NAME, translateText("NEW_MESSAGE_RECEIVED"));
}

/** Once, at start-up. */
export function watchWithoutPushes(): void {
  let timer: ReturnType<typeof setInterval> | undefined;
  device.appState.onChange((state) => {
    clearInterval(timer);
    if (state === "background") {
      timer = setInterval(() => inBackground("Looking for messages", look()), LOOK_EVERY_MS);
    }
  });
}

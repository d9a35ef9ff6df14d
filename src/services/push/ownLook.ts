/** For whoever wants no push service: while the app stays open in the background, it asks by itself. */
import { apiService } from "@/api";
import { isConcealing } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { device } from "@/device";

const LOOK_EVERY_MS = 5 * 60_000;
const APP_NAME = "Yarvo";

/** What was told of last. */
let lastNews = "";

export async function look(): Promise<void> {
  const { userNumber, nDeliveryType } = corvelService.get();
  if (!userNumber || nDeliveryType !== "slow" || isConcealing()) return;
  const news = await apiService.getWaitingNews();
  const isInBackground = device.appState.current() === "background";
  if (!news || news === lastNews || !isInBackground || isConcealing()) return;
  lastNews = news;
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

import { apiService } from "@/api";
import { requireCurrentUser } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { askModal } from "@/core/modals";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { getAndroidSystemSounds, type NotificationSoundEntry } from "@/services/device/tones";
import { tellNotSaved } from "../page/changeSetting";

/**
 * The sound itself stays on this phone. Everybody else only learns, by its new name, that there is
 * another. Nothing changes if the person has cancelled.
 */
export async function applyTone(tone: NotificationSoundEntry | undefined): Promise<void> {
  if (!tone) return;
  if (isConcealing()) return tellNotSaved();
  prefs.ANDROID_NOTIFICATION_SOUND.of(requireCurrentUser()).set(tone.soundID);
  const messageNotificationSound = String(Math.floor(getAccurateTime()));
  await corvelService.set({ messageNotificationSound });
  inBackground("Reporting the tone", apiService.updateUser({ messageNotificationSound }));
}

export async function pickTone(): Promise<void> {
  const soundsList = getAndroidSystemSounds();
  await applyTone(await askModal("NotificationSoundsModal", "callBack", { soundsList }));
}

import { currentUserNumber } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { MESSAGE_TONES } from "@/core/helpers/tones";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";

const FOLDER = "../../assets/sounds/";
const ADDRESSES = import.meta.glob<string>(
  ["../../assets/sounds/tones/*", "../../assets/sounds/inappincominglow.wav"],
  { eager: true, import: "default", query: "?no-inline" },
);

/** A sound as the picker lists it. */
export interface NotificationSoundEntry {
  soundID: string;
  title: string;
  url: string;
}

/** A browser doesn't tell of the phone's own sounds, so these are the app's. */
export const getAndroidSystemSounds = (): NotificationSoundEntry[] =>
  MESSAGE_TONES.map(({ soundID, title, file }) => ({
    soundID,
    title: soundID === "default" ? translateText("DEFAULT_TONE") : title,
    url: ADDRESSES[FOLDER + file] ?? "",
  }));

export const chosenToneId = () =>
  isConcealing() ? "" : prefs.ANDROID_NOTIFICATION_SOUND.of(currentUserNumber()).get();

/** What messages sound like on this phone. */
export function chosenTone(): NotificationSoundEntry | undefined {
  const tones = getAndroidSystemSounds();
  return tones.find(({ soundID }) => soundID === chosenToneId()) ?? tones[0];
}

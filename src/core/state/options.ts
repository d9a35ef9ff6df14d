/** The choices that settings offer, such as languages and durations. */
import { prefs } from "../prefs";
import { durationText, translateText } from "../texts";

const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** English first, the rest by their English name. */
const languages = [
  { name: "English", code: "en", value: "English" },
  { name: "Arabic", code: "ar", value: "العربية" },
  { name: "Bengali (Bangla)", code: "bn", value: "বাংলা" },
  { name: "Chinese (Simplified)", code: "zhs", value: "中文（普通话）" },
  { name: "Chinese (Traditional)", code: "zht", value: "中文（粵語）" },
  { name: "Danish", code: "da", value: "Dansk" },
  { name: "French", code: "fr", value: "Français" },
  { name: "German", code: "de", value: "Deutsch" },
  { name: "Hindi", code: "hi", value: "हिन्दी" },
  { name: "Italian", code: "it", value: "Italiano" },
  { name: "Japanese", code: "ja", value: "日本語" },
  { name: "Korean", code: "ko", value: "한국어" },
  { name: "Persian", code: "fa", value: "فارسی" },
  { name: "Polish", code: "pl", value: "Polski" },
  { name: "Portuguese", code: "pt", value: "Português" },
  { name: "Romanian", code: "ro", value: "Română" },
  { name: "Russian", code: "ru", value: "Русский" },
  { name: "Spanish", code: "es", value: "Español" },
  { name: "Swedish", code: "sv", value: "Svenska" },
  { name: "Turkish", code: "tr", value: "Türkçe" },
  { name: "Ukrainian", code: "uk", value: "Українська" },
  { name: "Vietnamese", code: "vi", value: "Tiếng Việt" },
];

const SECONDS_IN = { second: 1, minute: MINUTE, hour: HOUR, day: DAY };

/** A choice of duration. Its text is made when a menu shows it: a start has no time for all fourteen. */
function timer(count: number, unit: keyof typeof SECONDS_IN) {
  return {
    get text() {
      return durationText(count, unit);
    },
    value: count * SECONDS_IN[unit],
  };
}

function skipWindow(count: number, unit: "hour" | "day") {
  return {
    get durationText() {
      return durationText(count, unit);
    },
    durationHours: (count * SECONDS_IN[unit]) / HOUR,
  };
}

function period(days: number) {
  return {
    durationId: String(days * DAY),
    durationText: String(days),
    durationHours: days * 24,
    durationDays: days,
    durationSeconds: days * DAY,
  };
}

/** For how many hours nobody is asked for the PIN: as a decoy has left it, or else as the account's owner wants it. */
export function skipHoursOf(account: string): number {
  const choices = [prefs.DONT_ASK_DECOY_HOURS.of(account), prefs.DONT_ASK_HOURS.of(account)];
  const chosen = choices.find((choice) => choice.isStored()) ?? prefs.disablePinDuration;
  return chosen.get();
}

export const options = {
  languages,
  /** Timers of disappearing messages, in seconds. */
  bubbleTimerOptions: [
    { text: translateText("OFF"), value: 0 },
    timer(30, "second"),
    timer(1, "minute"),
    timer(5, "minute"),
    timer(10, "minute"),
    timer(30, "minute"),
    timer(1, "hour"),
    timer(6, "hour"),
    timer(12, "hour"),
    timer(1, "day"),
  ],
  /** By `durationId`. */
  selfDestructDurations: Object.fromEntries(
    [7, 14, 30].map(period).map((entry) => [entry.durationId, entry]),
  ),
  purgeDurations: { P_30: period(30), P_60: period(60), P_90: period(90) },
  pinDisabledDuration: [skipWindow(12, "hour"), skipWindow(24, "hour"), skipWindow(7, "day")],
  /**
   * Minutes for which the PIN may be skipped. It follows the account: another choice applies from its next start or
   * sign-in.
   */
  disablePinDuration: 60 * skipHoursOf(prefs.currentUser.get()),
  voiceFilters: [
    { name: "None", id: "0", displayName: translateText("OFF") },
    { name: "Speed Filter", id: "1", displayName: translateText("FAST") },
    { name: "Hacker Filter", id: "3", displayName: translateText("HACKER_VOICE") },
    { name: "Whisper Filter", id: "5", displayName: translateText("WHISPER") },
  ],
  optionalConfigForBiometric: {
    title: "Yarvo Authentication Required",
    imageColor: "#434242",
    imageErrorColor: "#ff0000",
    sensorDescription: "Touch sensor",
    sensorErrorDescription: "Failed",
    cancelText: "Cancel",
    fallbackLabel: "Enter Passcode",
    unifiedErrors: false,
    passcodeFallback: true,
  },
  deleteChatTextForEveryone: translateText("DELETE_CHAT_TEXT_EVERYONE"),
  deleteChatTextForMe: translateText("DELETE_CHAT_TEXT_ME"),
};

/*
 * Plays a phone's hardware and system in memory. Calls from the app are noted in `acts`, answered
 * from `answers`, or both, and the media, audio and camera groups are handed the same two objects.
 * The controls take the other side: they tell the listeners that the app added through the device
 * groups, as when `tapNotification` reaches those of `onTapped`. Subscription, clipboard and
 * screen protection live in the closure of one `createMemoryPhone` call, so each phone has its
 * own.
 */
import { ExpectedError } from "@/wire/expected";
import { createBackHandlers } from "../shared/backHandlers";
import { createInbox } from "../shared/handedIn";
import { referralIn, requireWebAddress } from "../shared/links";
import { createListeners } from "../shared/listeners";
import type { Device, Files, NotificationPermissionState } from "../types";
import { type AudioAnswers, createMemoryAudio } from "./audio";
import { type CameraAnswers, type CameraControls, createMemoryCamera } from "./camera";
import { createMemoryMedia, type MediaAnswers } from "./media";

/** What the person and the system answer when the app asks. A test changes it at will. */
interface Answers extends MediaAnswers, AudioAnswers, CameraAnswers {
  notificationPermission: NotificationPermissionState;
  /** The push token, or nothing where no push service answers. */
  pushToken?: string;
  /** Data of the notification that was tapped last. */
  tapped?: unknown;
  /**
   * "none" reports the check as unsupported; "error" reports it as available, but checking fails.
   */
  biometrics: "none" | "ok" | "error";
  soundSeconds: number;
}

export interface PhoneControls extends CameraControls {
  /** What the app made the phone do, oldest first: `["smallVibrate", "keyTap"]`. */
  readonly acts: [operation: string, ...args: unknown[]][];
  /**
   * The reference is fixed but its fields aren't: methods read them at each call, so a change
   * takes effect from the next one.
   */
  readonly answers: Answers;
  /** Whether a handler dealt with it. */
  pressBack(): boolean;
  takeScreenshot(): void;
  followLink(url: string): void;
  shareIn(files: readonly File[], text?: string): void;
  receivePush(data: unknown): void;
  tapNotification(data: unknown): void;
}

/**
 * Each group named here has to be built below or spread in from the media, audio and camera
 * makers, or the compiler complains.
 */
type PhoneGroups = Pick<
  Device,
  | "vibration"
  | "notifications"
  | "sound"
  | "screen"
  | "links"
  | "backKey"
  | "biometrics"
  | "pickers"
  | "pictures"
  | "videos"
  | "camera"
  | "recorder"
  | "audio"
>;

/**
 * Keeps nothing and announces nothing: a read finds `undefined`, whatever was set before.
 */
const noShareTarget = {
  onArrival() {},
  read: async () => undefined,
  setOwner: async () => {},
  clear: async () => {},
};

/**
 * `launchUrl` feeds both the initial address and the referral taken from it.
 */
export function createMemoryPhone(files: Files, launchUrl?: string): PhoneGroups & PhoneControls {
  const acts: PhoneControls["acts"] = [];
  const answers: Answers = { notificationPermission: -1, biometrics: "none", soundSeconds: 1 };
  const [screenshots, kills] = [createListeners(), createListeners()];
  const urls = createListeners<string>();
  // Taps carry no data: a listener learns only that there was one and fetches the data with
  // `takeTapped` or `peekTapped`.
  const [pushes, taps] = [createListeners<unknown>(), createListeners()];
  let isSubscribed = false;
  const { press, addHandler } = createBackHandlers();
  // `receive` is split off to become the control `shareIn`; the rest is spread into `links`.
  const { receive, ...inbox } = createInbox(noShareTarget);
  let isProtectionWanted = false;
  let clipboard = "";

  // Makes a method that only records: `noted("smallVibrate")` called with "keyTap" adds
  // `["smallVibrate", "keyTap"]`. `void` drops the new length that `push` returns.
  const noted =
    (operation: string) =>
    (...args: unknown[]) =>
      void acts.push([operation, ...args]);
  // Like `noted`, but resolves to an answer fixed when the phone is made. What a test may change
  // later has to be read from `answers` inside the method instead. The `const` type parameter
  // keeps "shared" a literal, where a plain `string` wouldn't fit the outcome types.
  const answered =
    <const T>(operation: string, answer: T) =>
    async (...args: unknown[]) => {
      acts.push([operation, ...args]);
      return answer;
    };

  return {
    acts,
    answers,
    pressBack: press,
    takeScreenshot: screenshots.tell,
    followLink: urls.tell,
    shareIn: receive,
    receivePush: pushes.tell,
    tapNotification(data) {
      // Stored before the listeners hear of it, since one may call `takeTapped` at once.
      answers.tapped = data;
      taps.tell();
    },

    vibration: {
      smallVibrate: noted("smallVibrate"),
      smallVibrateHeptic: noted("smallVibrateHeptic"),
      stop: noted("stopVibrating"),
    },
    notifications: {
      checkPermission: () => answers.notificationPermission,
      untilAskable: async () => {},
      async requestPermission() {
        // Only an undecided person is asked, and then grants it: -1 becomes 1, while a 0 or 1 set
        // by a test stays.
        if (answers.notificationPermission === -1) answers.notificationPermission = 1;
        return answers.notificationPermission;
      },
      // Needs both a subscription and a token in `answers`; a token alone isn't given out.
      getPushToken: async () => (isSubscribed ? answers.pushToken : undefined),
      async subscribeToPushes() {
        if (!answers.pushToken) throw new ExpectedError("There is no push service");
        isSubscribed = true;
        return answers.pushToken;
      },
      allowPushes: answered("allowPushes", undefined),
      async silencePushes() {
        // The token stays in `answers`, so subscribing again gives the same one.
        isSubscribed = false;
        acts.push(["silencePushes"]);
      },
      onPush: pushes.add,
      async takeTapped() {
        // Read and cleared with no `await` between, so two calls in a row can't both get the data.
        const { tapped } = answers;
        answers.tapped = undefined;
        return tapped;
      },
      peekTapped: async () => answers.tapped,
      onTapped: taps.add,
      show: answered("showNotification", undefined),
      takeBack: answered("takeBackNotification", undefined),
      clearPendingNotifcations: answered("clearPendingNotifcations", undefined),
      setBadgeCount: answered("setBadgeCount", undefined),
    },
    sound: {
      start(url, volume) {
        acts.push(["start", url, volume]);
        // A placeholder for the compiler; the promise's executor runs at once and puts the real
        // `resolve` here before `stop` can be called.
        let end = (_isWhole: boolean) => {};
        const finished = new Promise<boolean>((resolve) => {
          end = resolve;
        });
        return {
          finished,
          setVolume: (level) => void acts.push(["setVolume", url, level]),
          stop() {
            acts.push(["stop", url]);
            // Settles `finished` with false. Stopping again adds another entry to `acts`, but a
            // settled promise keeps its first value.
            end(false);
          },
        };
      },
      play: answered("play", true),
      playSample: answered("playSample", true),
      stopSample: noted("stopSample"),
      async getDuration(sound) {
        // The content goes unused; the read lets a path that can't be read reject here.
        if (typeof sound === "string") await files.read(sound);
        return answers.soundSeconds;
      },
      getConnectedAudioDevice: async () => "None",
      onAudioDeviceChanged: () => () => {},
    },
    screen: {
      disableScreenShot(isWanted) {
        isProtectionWanted = isWanted;
      },
      captureProtection: () => ({ status: "unsupported", isWanted: isProtectionWanted }),
      onScreenshotTaken: screenshots.add,
      keepAwake() {
        acts.push(["keepAwake"]);
        // Calling the answer records the release, so a test can pair "keepAwake" with "letSleep".
        return noted("letSleep");
      },
      setThemeColor: noted("setThemeColor"),
      onColorSchemeChange: () => () => {},
      restart: answered("restart", undefined),
      fetchRelease: answered("fetchRelease", undefined),
      isNextReleaseHere: async () => false,
      async killApp() {
        // Noted before the listeners run, so it stands ahead of whatever they add to `acts`.
        acts.push(["killApp"]);
        kills.tell();
      },
      onKillApp: kills.add,
    },
    links: {
      ...inbox,
      getInitialURL: () => launchUrl,
      onURL: urls.add,
      getPlayStoreReferral: () => referralIn(launchUrl),
      // The address is checked first: one that makes the check throw leaves no entry.
      openURL: (url) => noted("openURL")(requireWebAddress(url)),
      writeMail: noted("writeMail"),
      share: answered("share", "shared"),
      shareFile: answered("shareFile", "shared"),
      async setClipboard(text) {
        // Waits before storing, so a promise that rejects leaves the former text in place.
        clipboard = await text;
      },
      getClipboard: async () => clipboard,
      saveImageToGallery: answered("saveImageToGallery", undefined),
      saveFileToDownloads: answered("saveFileToDownloads", undefined),
    },
    backKey: { addHandler },
    biometrics: {
      isSupported: async () =>
        answers.biometrics === "none"
          ? { available: false }
          : { available: true, biometryType: "Biometrics" },
      authenticateBiometric: async () => ({ status: answers.biometrics === "ok" ? "ok" : "error" }),
      forgetBiometric: answered("forgetBiometric", undefined),
    },
    ...createMemoryMedia(files, answers, acts),
    ...createMemoryAudio(files, answers, acts),
    ...createMemoryCamera(answers, acts),
  };
}

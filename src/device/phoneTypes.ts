import type { PushData, PushGuide } from "@/wire/push";
import type { Unsubscribe } from "./shared/listeners";

export type VibrationKind = "keyTap" | "doubleKeyTap" | "callEnded" | "incomingCall";

/** Where the browser can't vibrate, nothing happens. */
export interface Vibration {
  smallVibrate(kind: VibrationKind): void;
  smallVibrateHeptic(kind: VibrationKind): void;
  stop(): void;
}

/** -1: not asked yet, 0: refused or not offered by this browser, 1: granted. */
export type NotificationPermissionState = -1 | 0 | 1;

export interface NoticeOptions {
  /** Where a tap leads. A later notice of the same chat takes its place, and the end of a call that of its ringing. */
  push?: PushData;
  isQuiet?: boolean;
}

export interface Notifications {
  checkPermission(): NotificationPermissionState;
  /**
   * For a question that nobody has asked for: iPhones and Firefox show it only within seconds of a tap. Resolves at one
   * for which `mayAsk` is true, or at once if the person has decided.
   */
  untilAskable(mayAsk: () => boolean): Promise<void>;
  requestPermission(): Promise<NotificationPermissionState>;
  /** Where this phone's pushes go, once it has subscribed. */
  getPushToken(): Promise<string | undefined>;
  /**
   * Gives the token. `serverKey` is the only sender that the browser's push service will take pushes
   * from. Rejects where there is no such service; one that can't be reached may never answer.
   */
  subscribeToPushes(serverKey: string): Promise<string>;
  /** Lets pushes for one account be shown. */
  allowPushes(guide: PushGuide): Promise<void>;
  /** Whatever still arrives shows nothing, and the subscription ends. */
  silencePushes(): Promise<void>;
  /** Data of a push that arrived while the app was open, perhaps in the background. */
  onPush(listener: (data: unknown) => void): Unsubscribe;
  /** Data of the notification that was tapped last, once. It outlasts the page. */
  takeTapped(): Promise<unknown>;
  /** The same, and leaves it there. */
  peekTapped(): Promise<unknown>;
  /** A notification was tapped while the app was open. */
  onTapped(listener: () => void): Unsubscribe;
  /** Shows a notification from the app itself, while it is in the background. */
  show(title: string, text: string, more?: NoticeOptions): Promise<void>;
  /** Removes what is shown of a call. */
  takeBack(callId: string): Promise<void>;
  clearPendingNotifcations(): Promise<void>;
  /** The number on the installed app's icon; 0 takes it away. */
  setBadgeCount(count: number): Promise<void>;
}

/** A sound that can be turned down and stopped while it plays. */
export interface Playback {
  setVolume(volume: number): void;
  stop(): void;
  /** True once it has played to its end; false if it was stopped, held back or unreadable. */
  finished: Promise<boolean>;
}

/** Playing resolves `false` when the browser holds the sound back, as it does before any touch. */
export interface Sound {
  start(url: string, volume: number): Playback;
  /** A short sound, over whatever else is playing. */
  play(url: string, volume?: number): Promise<boolean>;
  /** One sample at a time: the next one stops the last. */
  playSample(url: string): Promise<boolean>;
  stopSample(): void;
  /** Seconds of the sound file at `path`. */
  getDuration(sound: string | Blob): Promise<number>;
  /** A headset's name, or "None". A browser names outputs only once it may use the microphone. */
  getConnectedAudioDevice(): Promise<string>;
  onAudioDeviceChanged(listener: () => void): () => void;
}

export interface Screen {
  /** No browser can stop a capture. While it is wanted, the hidden window is blanked, no more. */
  disableScreenShot(isWanted: boolean): void;
  captureProtection(): { status: "unsupported"; isWanted: boolean };
  /** No browser tells of a screenshot, so there the listener is never called. */
  onScreenshotTaken(listener: () => void): Unsubscribe;
  /** Until the answer is called. The phone may refuse. */
  keepAwake(): () => void;
  /** The colour of the system's bars around the app. */
  setThemeColor(color: string): void;
  onColorSchemeChange(listener: (scheme: "dark" | "light") => void): Unsubscribe;
  /**
   * Stores what is unsaved, then loads the app anew, and with it a newer release if that is here. In a browser, nothing
   * that awaits this goes on.
   */
  restart(): Promise<void>;
  /** Resolves once the newest release is here. */
  fetchRelease(): Promise<void>;
  /** Whether a newer release than the running one waits for a restart. */
  isNextReleaseHere(): Promise<boolean>;
  /** A page can't end itself: this stores what is unsaved and calls the `onKillApp` listeners. */
  killApp(): Promise<void>;
  onKillApp(listener: () => void): Unsubscribe;
}

export interface SharedFile {
  /** A stored file's path, or what another app has handed over. */
  filePath: string | Blob;
  fileName: string;
  fileType: "image" | "video" | "document";
  /** It was one in the chat from which it is passed on. */
  wasVoiceNote?: boolean;
  isVoiceAltered?: boolean;
}

/** By another app, through the system's share sheet or a drop. */
export interface HandedIn {
  files: readonly File[];
  /** Empty when there is none. */
  text: string;
}

export type SheetOutcome = "shared" | "cancelled" | "late";

export interface Links {
  /** The address that the app was opened with, when it carries more than the app's own. */
  getInitialURL(): string | undefined;
  /** A link reached the installed app while it was running. */
  onURL(listener: (url: string) => void): Unsubscribe;
  /** The `ref` of the address that the app was opened with. */
  getPlayStoreReferral(): string | undefined;
  /** Opens a web address in a new tab; throws for anything but http and https. */
  openURL(url: string): void;
  /** Begins a mail in whatever program the phone has for that. Nothing tells whether there is one. */
  writeMail(address: string): void;
  /**
   * Through the share sheet, or onto the clipboard where there is none. "late": the tap that asked
   * for it is too long ago for the browser, and another one is needed.
   */
  share(content: { text?: string; url?: string }): Promise<SheetOutcome | "copied">;
  /** With words beside it, through the share sheet; alone into the downloads where it takes no files. */
  shareFile(file: File, text?: string): Promise<SheetOutcome | "saved">;
  /** To be called by the tap itself. What still has to be read is handed over as a promise. */
  setClipboard(text: string | Promise<string>): Promise<void>;
  getClipboard(): Promise<string>;
  /** A browser has no gallery: the file goes to the downloads. */
  saveImageToGallery(picture: string | File, mimeType: string): Promise<void>;
  saveFileToDownloads(path: string, fileName?: string): Promise<void>;
  /**
   * What was last handed in: the same record, for an hour, until it is forgotten. It is for the
   * account that asks first; asked for another, it is dropped. Rejects when it couldn't be kept.
   */
  onReceivingIntent(account: string): Promise<HandedIn | undefined>;
  /** Forgets what waits, unless `share` names one that has since been replaced. */
  forgetIntent(share?: HandedIn): Promise<void>;
  /** Something waits for `onReceivingIntent`. */
  onSharedIn(listener: () => void): Unsubscribe;
}

/** A keyboard's Escape stands in for the phone's back key. */
export type BackSource = "back" | "escape";

export interface BackKey {
  /** The newest handler is asked first and answers `true` when it dealt with the press. */
  addHandler(handler: (source: BackSource) => boolean): Unsubscribe;
}

/** The phone's own check of its owner. The phone decides whether its screen lock may stand in. */
export interface Biometrics {
  isSupported(): Promise<{ available: boolean; biometryType?: "Biometrics" }>;
  /** "error" when the person cancelled or was not recognised. The first call enrols the app. */
  authenticateBiometric(): Promise<{ status: "ok" | "error" }>;
  /** The next check enrols anew: the way out when the phone has lost the app's passkey. */
  forgetBiometric(): Promise<void>;
}

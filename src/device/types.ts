import type { Audio, Recorder } from "./audioTypes";
import type { BackupFiles, BackupScheduler, CompanionApp } from "./backupTypes";
import type { CallMedia, SystemCalls } from "./callTypes";
import type { Camera } from "./cameraTypes";
import type { DeviceLinks } from "./deviceLinkTypes";
import type { Pickers, Pictures, Videos } from "./mediaTypes";
import type {
  BackKey,
  Biometrics,
  Links,
  Notifications,
  Screen,
  Sound,
  Vibration,
} from "./phoneTypes";
import type { Unsubscribe } from "./shared/listeners";
import type { Transfers } from "./transfer/types";

export type * from "./audioTypes";
export type * from "./backupTypes";
export type * from "./callTypes";
export type * from "./cameraTypes";
export type * from "./deviceLinkTypes";
export type * from "./mediaTypes";
export type * from "./phoneTypes";
export type { Unsubscribe };

/** The device bridge: one interface, answered by `browser/` on a phone and by `memory/` in tests. */
export interface Device {
  settings: Settings;
  credentials: Credentials;
  files: Files;
  transfers: Transfers;
  backupFiles: BackupFiles;
  backupScheduler: BackupScheduler;
  companion: CompanionApp;
  database: DatabaseEngine;
  lastingStorage: LastingStorage;
  lastNote: LastNote;
  ciphers: Ciphers;
  info: DeviceInfo;
  appState: AppStateSource;
  attention: Attention;
  network: Network;
  vibration: Vibration;
  notifications: Notifications;
  sound: Sound;
  screen: Screen;
  links: Links;
  backKey: BackKey;
  biometrics: Biometrics;
  pickers: Pickers;
  pictures: Pictures;
  videos: Videos;
  camera: Camera;
  recorder: Recorder;
  audio: Audio;
  callMedia: CallMedia;
  systemCalls: SystemCalls;
  deviceLinks: DeviceLinks;
  display: Display;
  permissions: Permissions;
  backgroundTimer: BackgroundTimer;
}

/**
 * When a start reads a setting: before anything runs, or behind that. What lies at the `opening` is there for the page's
 * first picture as well, in the clear. What lies `alone` is read `later`, too, and shares its record with nothing: a full
 * disk can't let go of a part of one.
 */
export type Shelf = "opening" | "start" | "later" | "alone";

/** Small texts by key. Reads and writes hit memory at once; the sealed store follows behind. */
export interface Settings {
  /**
   * Reads what a start doesn't wait for. Until it resolves, whoever uses one of those settings, or asks for
   * all keys, is refused with an error.
   */
  whenComplete(): Promise<void>;
  /** The empty text for a key that was never written. */
  getSetting(key: string): string;
  setSetting(key: string, value: string): void;
  /** Resolves once the value would survive a kill, and rejects when it could not be stored. */
  setSettingAsync(key: string, value: string): Promise<void>;
  /**
   * For what an erasure has to note, and to forget again: a full disk stores it too, in the room that is kept for that
   * (`LastingStorage.keepRoom`). `undefined` removes the key, for good.
   */
  assureSetting(key: string, value: string | undefined): Promise<void>;
  removeSetting(key: string): void;
  /** Removes for good, even where the disk has no room for what else has changed. */
  removeSettings(keys: readonly string[]): void;
  removeAllSettings(): void;
  /** An empty list asks for every key. */
  getMultipleSettings(keys: readonly string[]): Record<string, string>;
  /** Every key. There may be thousands, with long values. */
  getSettingKeys(): string[];
  /** Resolves once every earlier write would survive a kill. */
  flush(): Promise<void>;
  /** A write of settings or credentials failed. It stays in memory and goes with the next one. */
  onWriteFailure(listener: (error: Error) => void): Unsubscribe;
}

/** Secrets by name. A write is readable at once; its promise resolves when it would survive a kill. */
export interface Credentials {
  getInternetCredentialsForServer(name: string): Promise<string | undefined>;
  getEncryptedTokenSync(name: string): string | undefined;
  getMultipleInternetCredentials(): Record<string, string>;
  setInternetCredentialsForServer(name: string, value: string): Promise<void>;
  deleteInternetCredentialsForServer(name: string): Promise<void>;
  /** Removes for good, on a full disk too. What has only moved is deleted, or that disk would lose it. */
  eraseInternetCredentials(names: readonly string[]): Promise<void>;
  deleteAllInternetCredentials(): Promise<void>;
  getItemsInSharedKeyChain(name: string): string | undefined;
  /** The empty text erases it. */
  setItemsInSharedKeyChain(name: string, value: string): Promise<void>;
}

export interface FileEntry {
  name: string;
  path: string;
  isDirectory: boolean;
  size: number;
  modified: number;
}

/**
 * Files by absolute path. A path that resolves outside `folders` is refused, and the database's
 * files can't be reached from here at all. Writers create missing parent folders.
 */
export interface Files {
  readonly folders: {
    readonly documents: string;
    readonly cache: string;
    readonly library: string;
  };
  exists(path: string): Promise<boolean>;
  /** `undefined` when there is nothing at the path. */
  stat(path: string): Promise<FileEntry | undefined>;
  /** A missing folder is an empty one. */
  list(folder: string): Promise<FileEntry[]>;
  /** Like `list`, without asking about each entry, of which there may be tens of thousands. */
  names(folder: string): Promise<string[]>;
  mkdir(folder: string): Promise<void>;
  /** A view of the file, not a copy: it can't be read once the file has changed or gone. */
  read(path: string): Promise<Blob>;
  readText(path: string): Promise<string>;
  /** Call it early in a run: what writes files comes over the line, which may be dead when somebody sends one. */
  getReady(): void;
  write(path: string, content: Blob | Uint8Array<ArrayBuffer> | string): Promise<void>;
  /** The whole file is written anew for this, so gather small pieces first. */
  append(path: string, content: Uint8Array<ArrayBuffer> | string): Promise<void>;
  copy(from: string, to: string): Promise<void>;
  move(from: string, to: string): Promise<void>;
  /** Removes a file or a whole folder; a missing one is no failure. */
  remove(path: string): Promise<void>;
  deleteLocalFiles(paths: readonly string[]): Promise<void>;
  /** Writes noise over the very bytes, which takes no more room. A missing file is no failure. */
  overwrite(path: string): Promise<void>;
  /** Removes many files at once. Folders stay. */
  removeFiles(paths: readonly string[]): Promise<void>;
  /** Told right before the file is moved or removed, be it with its folder: a player has to let go of it by then. */
  onLeaving(path: string, listener: () => void): Unsubscribe;
  /** The bytes of many together. What is a folder, or can't be reached, has none. */
  sizeOfFiles(paths: readonly string[]): Promise<number>;
  /** What the app may still store. */
  freeBytes(): Promise<number>;
}

export type SqlValue = string | number | Uint8Array | null;
/** Booleans are bound as 1 and 0, `undefined` as NULL, whole numbers as 64-bit integers. */
export type SqlParam = SqlValue | boolean | undefined;
export type SqlRow = Record<string, SqlValue>;

export interface SqlStatement {
  sql: string;
  params?: readonly SqlParam[];
  /** The engine refuses the statement if it would write. */
  readOnly?: boolean;
  /** It writes nothing that any chat shows. */
  changesNoChat?: boolean;
}

export interface SqlResult<Row = SqlRow> {
  rows: Row[];
  rowsAffected: number;
  insertId: number;
}

/** Calls run one at a time, in the order they were made. Failures are `SqlError`s. */
export interface DatabaseConnection {
  /** One statement, committed on its own. */
  execute<Row = SqlRow>(statement: SqlStatement): Promise<SqlResult<Row>>;
  /** Several statements in one round trip and one commit: all of them or none. */
  transaction(
    statements: readonly SqlStatement[],
    /**
     * Closed databases that make way on a full disk, one after the other, until the transaction fits. It is tried
     * again before any other call.
     */
    dispensable?: readonly string[],
  ): Promise<SqlResult[]>;
  /**
   * Writes a whole copy under the same key; an older copy of that name stays until it is done. Fails as on a full disk
   * if that left fewer than `spareBytes` free.
   */
  copyTo(name: string, spareBytes?: number): Promise<void>;
  /**
   * Makes another database, under a key of its own, part of this connection. It is created when it
   * is missing. What is written to it isn't safe from a kill, and a failed transaction spoils it.
   */
  attach(name: PassingDatabase, schema: string, key: string): Promise<void>;
  detach(schema: string): Promise<void>;
  close(): Promise<void>;
}

/** Databases that are on their way elsewhere. A new start finds them gone. */
export type PassingDatabase = "leaving.sqlite" | "arriving.sqlite" | "older.sqlite";

/** Keyed database files by name. Failures to reach or open one are `DatabaseOpenError`s. */
export interface DatabaseEngine {
  /** Hears of each failure, beside the caller that it is thrown to. */
  onFailure(listener: (error: Error) => void): Unsubscribe;
  /** Creates the file when it is missing. `key` is 64 hex digits; anything else is refused. */
  open(name: string, key: string): Promise<DatabaseConnection>;
  /**
   * Opens a file that is there for whoever calls `open` next, while that one's code still loads. Any other use of the
   * file comes first, and a failure is told by `open`.
   */
  openAhead(name: string, key: string): void;
  /** Bytes of the file and its log, `undefined` when there is none. */
  size(name: string): Promise<number | undefined>;
  /** Puts the bytes of one closed database in place of another and drops the latter's log. */
  copy(from: string, to: string): Promise<void>;
  /** Removes a closed database with its log; a missing one is no failure. */
  remove(name: string): Promise<void>;
  /** Writes a closed database into a file of the app, in pieces between which others have their turn. */
  exportTo(name: PassingDatabase, path: string): Promise<void>;
  importFrom(path: string, name: PassingDatabase): Promise<void>;
}

/** A browser may clear all that the app has stored, unless it has agreed not to. */
export interface LastingStorage {
  /** Asks the browser to agree. Some browsers ask the person, who may never answer. */
  request(): Promise<boolean>;
  isInstalled(): boolean;
  /** Set in Safari's tab alone, which loses its storage after seven days without a visit. */
  placeToInstall(): "homeScreen" | "dock" | undefined;
  /**
   * Keeps some room for what has to be stored though the disk is full, if that isn't kept yet. Never rejects: a full disk has
   * what there is. It keeps the disk busy, so nobody should be waiting for the app.
   */
  keepRoom(): Promise<void>;
}

/**
 * All that can still be noted on a full disk: yes or no, at once. It lies in the clear, and a browser may lose it.
 * `services/security/skipWindow.ts` has it for itself.
 */
export interface LastNote {
  isSet(): boolean;
  set(isSet: boolean): void;
}

export interface KeyPair {
  /** Base64 of the P-256 point, without its leading 0x04. */
  publicKey: string;
  /** Base64 of PKCS #8. */
  privateKey: string;
}

export type CipherReply = { status: "ok"; data: string } | { status: "error"; data: string };

export interface Ciphers {
  /** SHA-256 in 64 hex digits. */
  createHash(text: string): Promise<string>;
  createKeyPair(): Promise<KeyPair>;
  /** ECDH with a Base64 point that carries its 0x04; the secret in Base64. Rejects on a bad key. */
  generateSecret(privateKey: string, peerPoint: string): Promise<string>;
  /** AES-256-GCM under a hex key: Base64 of a 16-byte IV, the ciphertext and the tag. */
  encryptText(key: string, text: string): Promise<CipherReply>;
  decryptText(key: string, sealed: string): Promise<CipherReply>;
  /** Several texts under one key. Null for each that it doesn't fit. */
  decryptTexts(key: string, sealed: readonly string[]): Promise<(string | null)[]>;
  /** Base64. */
  generateRandomBytes(count: number): Promise<string>;
}

export interface DeviceInfo {
  /** Random, made once for each installation. */
  readonly uniqueId: string;
  readonly model: string;
  readonly deviceName: string;
  readonly osVersion: string;
  /** Where the app was loaded from, and so where its server is unless a setting says otherwise. */
  readonly origin: string;
  getDefaultLanguage(): string;
  getLocalRegion(): string;
  getSystemColorScheme(): "dark" | "light";
  /** Whether the clock shows 24 hours, and the short date pattern, such as "dd/MM/yyyy". */
  is24HourFormat(): { timeFormat: boolean; timeZone: string };
}

export type AppState = "active" | "background";

export interface AppStateSource {
  current(): AppState;
  /** When it came into that state, by the phone's own clock. */
  since(): number;
  /** Listeners run inside the browser's own event, before a hidden page's timers stall. */
  onChange(listener: (state: AppState) => void): Unsubscribe;
}

/** Whether somebody is at the phone. A window may stay in view for days after he has left it. */
export interface Attention {
  current(): boolean;
  onChange(listener: (isThere: boolean) => void): Unsubscribe;
  /** Whether no other window has the focus. On a phone none takes it. */
  isAhead(): boolean;
}

export interface NetworkState {
  connected: boolean;
  /** A browser that doesn't say counts as being on Wi-Fi. */
  type: "wifi" | "ethernet" | "cellular" | "none";
  /** Metered, or the person has asked to save data. */
  expensive: boolean;
}

export interface Network {
  isConnected(): boolean;
  /** As the phone judges it. A browser that doesn't say finds every line good. */
  quality(): "ok" | "moderate" | "weak";
  state(): NetworkState;
  /** Whether the browser knows Wi-Fi from mobile data. */
  knowsLine(): boolean;
  onChange(listener: (isConnected: boolean) => void): Unsubscribe;
  /** Also hears of a change from one kind of line to another. */
  onStateChange(listener: () => void): Unsubscribe;
}

export interface Insets {
  top: number;
  left: number;
  bottom: number;
  right: number;
}

export interface Display {
  getWindowSize(): { width: number; height: number; pixelRatio: number };
  /** The window's height less what a keyboard covers. */
  getVisibleHeight(): number;
  onResize(listener: () => void): Unsubscribe;
  /** How much larger than usual the person has set their text. */
  getFontScale(): number;
  /** The edges of the window that a notch or a system bar covers. */
  getInsets(): Insets;
}

export type PermissionName =
  "camera" | "microphone" | "notifications" | "storage" | "bluetooth" | "phoneNumbers";
/** Only a request answers "never_ask_again": the refusal holds until the settings are changed. */
export type PermissionAnswer = "granted" | "denied" | "never_ask_again";

/** Storage, Bluetooth audio and the phone's numbers need no leave in a browser: always "granted". */
export interface Permissions {
  /** Never asks the person. One that hasn't been asked for yet is "denied". */
  check(name: PermissionName): Promise<PermissionAnswer>;
  request(name: PermissionName): Promise<PermissionAnswer>;
}

/** One interval that isn't slowed down while the page is hidden. */
export interface BackgroundTimer {
  /** Replaces the interval that is running. */
  start(tick: () => void, intervalMs: number): void;
  stop(): void;
}

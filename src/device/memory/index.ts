import { ExpectedError } from "@/wire/expected";
import { connectToEngine } from "../database/client";
import type { SendToEngine } from "../database/protocol";
import { createBackupFiles } from "../shared/backupFiles";
import { createBackupScheduler } from "../shared/backupScheduler";
import { createCiphers } from "../shared/ciphers";
import { noCompanion } from "../shared/companion";
import { createFiles } from "../shared/files";
import { createKeyValues } from "../shared/keyValues";
import { createListeners, createWatched } from "../shared/listeners";
import { clockFormatOf } from "../shared/locale";
import type { AppState, CompanionApp, Device, NetworkState } from "../types";
import { createMemoryBackgroundTimer } from "./backgroundTimer";
import { type CallControls, createMemoryCalls } from "./calls";
import { createMemoryDeviceLinks, type LinkControls } from "./deviceLinks";
import { copyDisk, createDisk, type Disk, databaseBytesOn, requireRoom } from "./disk";
import { memoryDisplay } from "./display";
import { createMemoryFileStore } from "./fileStore";
import { createMemoryPermissions, type MemoryPermissions } from "./permissions";
import { createMemoryPhone, type PhoneControls } from "./phone";
import { createMemoryTransfers } from "./transfers";

export interface MemoryDeviceOptions {
  origin?: string;
  language?: string;
  region?: string;
  launchUrl?: string;
  colorScheme?: "dark" | "light";
}

/** A device for tests, with the levers that a person or the system would pull. */
export interface MemoryDevice extends Device, PhoneControls, CallControls, LinkControls {
  permissions: MemoryPermissions;
  setAppState(state: AppState, since?: number): void;
  /** Whether somebody is at the phone. */
  setAttention(isThere: boolean): void;
  setAhead(isAhead: boolean): void;
  setConnected(isConnected: boolean): void;
  setNetwork(state: Partial<NetworkState>): void;
  /** Each account whose backup is to be woken. */
  wakeBackup(): void;
  /** The test plays the companion app. */
  installCompanion(app: Partial<CompanionApp>): void;
  /**
   * While it is full, every write of a setting, credential or file fails, and of a database page unless that is spared: a
   * browser's database has some room of its own. While it still keeps room, which it does then unless told otherwise, settings
   * that are assured are stored as well.
   */
  setDiskFull(isFull: boolean, how?: { sparesDatabase: boolean; keepsRoom?: boolean }): void;
  setFreeBytes(bytes: number): void;
  /** How much larger the database's files may grow. */
  setDatabaseSpace(bytes: number): void;
  /** The database files as somebody who took the phone would find them. */
  databaseBytes(): Map<string, Uint8Array>;
  /** Kills this run amid its work, as soon as it asks the database once more than so many times. */
  killAfter(requests: number): void;
  /** Resolves once that has happened. */
  readonly killed: Promise<void>;
  /** Kills this run, open connections and all, and gives the next one on what was stored. */
  restart(): MemoryDevice;
}

/** Shared by all phones of a test file, so that the engine is compiled once. */
let engineRoom: Promise<typeof import("./engine")> | undefined;

export function createMemoryDevice(options: MemoryDeviceOptions = {}): MemoryDevice {
  return startOn(createDisk(), options);
}

function startOn(disk: Disk, options: MemoryDeviceOptions): MemoryDevice {
  const values = new Map(disk.values);
  const { settings, credentials, uniqueId } = createKeyValues(
    values,
    async (_, erased, isAssured) => {
      if (disk.isFull) for (const key of erased) disk.values.delete(key);
      if (!(isAssured && disk.keepsRoom)) requireRoom(disk);
      disk.values = new Map(values);
    },
  );
  const appState = createWatched<AppState>("active");
  const attention = createWatched(true);
  let isAhead = true;
  const network = createWatched(true);
  let engine: Promise<SendToEngine> | undefined;
  let killed = false;
  let requestsLeft = Number.POSITIVE_INFINITY;
  let noteKilled = () => {};
  const whenKilled = new Promise<void>((resolve) => {
    noteKilled = resolve;
  });
  let leftBehind: Disk | undefined;
  const stored = () => copyDisk(disk.isFull ? disk : { ...disk, values });
  const files = createFiles(createMemoryFileStore(disk));
  const permissions = createMemoryPermissions();
  const calls = createMemoryCalls(permissions);
  const links = createMemoryDeviceLinks();
  const transfers = createMemoryTransfers(files);
  const { wake: wakeBackup, ...backupScheduler } = createBackupScheduler();
  const companion = { ...noCompanion };
  let line: Partial<NetworkState> = {};
  const lineStates = createListeners();
  network.onChange(() => lineStates.tell());
  const { language = "en", region = "GB" } = options;

  return {
    settings,
    credentials,
    files,
    transfers,
    backupFiles: createBackupFiles(files, transfers),
    backupScheduler,
    companion,
    ...createMemoryPhone(files, options.launchUrl),
    database: connectToEngine(async (request) => {
      engineRoom ??= import("./engine");
      engine ??= engineRoom.then(({ startMemoryEngine }) => startMemoryEngine(disk));
      const send = await engine;
      if (requestsLeft-- === 0) {
        leftBehind = stored();
        killed = true;
        noteKilled();
      }
      if (killed) throw new ExpectedError("the device was restarted");
      return send(request);
    }),
    lastingStorage: {
      request: async () => true,
      isInstalled: () => true,
      placeToInstall: () => undefined,
      keepRoom: async () => {},
    },
    lastNote: {
      isSet: () => disk.hasLastNote,
      set(isSet) {
        disk.hasLastNote = isSet;
      },
    },
    ciphers: createCiphers(),
    info: {
      uniqueId,
      model: "Test phone",
      deviceName: "Test phone",
      osVersion: "1",
      origin: options.origin ?? "http://phone.localhost",
      getDefaultLanguage: () => language,
      getLocalRegion: () => region,
      getSystemColorScheme: () => options.colorScheme ?? "light",
      is24HourFormat: () => clockFormatOf(`en-${region}`),
    },
    appState,
    attention: { ...attention, isAhead: () => isAhead },
    network: {
      isConnected: network.current,
      onChange: network.onChange,
      onStateChange: lineStates.add,
      quality: () => (network.current() ? "ok" : "weak"),
      knowsLine: () => true,
      state() {
        const connected = network.current();
        return { connected, type: connected ? "wifi" : "none", expensive: false, ...line };
      },
    },
    display: memoryDisplay,
    permissions,
    ...calls,
    ...links,
    backgroundTimer: createMemoryBackgroundTimer(),

    setAppState: appState.set,
    setAttention: attention.set,
    setAhead(ahead) {
      isAhead = ahead;
      attention.set(ahead);
    },
    setConnected: network.set,
    setNetwork(state) {
      line = state;
      lineStates.tell();
    },
    wakeBackup,
    installCompanion: (app) =>
      void Object.assign(companion, { isInstalled: async () => true }, app),
    setDiskFull(
      isFull,
      { sparesDatabase, keepsRoom = sparesDatabase } = { sparesDatabase: false },
    ) {
      // Writes of this very tick came before the disk filled up.
      if (!disk.isFull) disk.values = new Map(values);
      disk.isFull = isFull;
      disk.sparesDatabase = sparesDatabase;
      disk.keepsRoom = keepsRoom;
    },
    setFreeBytes(bytes) {
      disk.freeBytes = bytes;
    },
    setDatabaseSpace(bytes) {
      disk.databaseRoom = databaseBytesOn(disk) + bytes;
    },
    databaseBytes: () =>
      new Map(
        [...disk.databaseFiles].map(([name, { data, size }]) => [
          name.slice(1),
          new Uint8Array(data, 0, size),
        ]),
      ),
    killAfter(requests) {
      requestsLeft = requests;
    },
    killed: whenKilled,
    restart() {
      killed = true;
      links.cutDeviceLinks();
      return startOn(leftBehind ?? stored(), options);
    },
  };
}

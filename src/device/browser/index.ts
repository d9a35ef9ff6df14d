import { connectToEngine } from "../database/client";
import type { SendToEngine } from "../database/protocol";
import { DatabaseOpenError } from "../errors";
import { createBackupFiles } from "../shared/backupFiles";
import { createBackupScheduler } from "../shared/backupScheduler";
import { noCompanion } from "../shared/companion";
import { createFiles } from "../shared/files";
import { createKeyValues, SETTING } from "../shared/keyValues";
import type { CallMedia, Device, Shelf, SystemCalls } from "../types";
import { onMediaLost, openMedia } from "./calls/media";
import { connectPeer } from "./calls/peer";
import { createRoutes } from "./calls/routes";
import { createSystemCalls } from "./calls/system";
import { createBrowserCiphers } from "./ciphers";
import { deviceLinks } from "./deviceLinks";
import { createAudio } from "./media/audio";
import { camera } from "./media/camera";
import { pickers } from "./media/pickers";
import { createPictures } from "./media/pictures";
import { recorder } from "./media/recorder";
import { createVideos } from "./media/videos";
import { createBrowserBackgroundTimer } from "./phone/backgroundTimer";
import { createBackKey } from "./phone/backKey";
import { createBiometrics } from "./phone/biometrics";
import { browserDisplay } from "./phone/display";
import { createInfo } from "./phone/info";
import { createLinks } from "./phone/links";
import { createNotifications } from "./phone/notifications";
import { browserPermissions } from "./phone/permissions";
import { createScreen } from "./phone/screen";
import { createSound } from "./phone/sound";
import { watchAppState, watchAttention, watchNetwork } from "./phone/states";
import { vibration } from "./phone/vibration";
import { keepWindowVisible } from "./phone/visibleArea";
import { databaseWorker, endDatabaseWorker } from "./storage/databaseWorker";
import { openFileStore } from "./storage/fileStore";
import { lastingStorage } from "./storage/lasting";
import { lastNote } from "./storage/lastNote";
import { asOpenError, holdLock } from "./storage/ownership";
import { openSealedStore } from "./storage/sealedStore";
import { browserTransfers } from "./transfer";

export { missingCapabilities } from "./capabilities";
export { systemLanguage } from "./phone/info";

interface OpenOptions {
  wish?: Wish;
  /** By a setting's key. Without it the device is open only once it has read them all. */
  shelfOf?: (key: string) => Shelf;
}

const OWNERSHIP = "yarvo-device";
const RELOAD_MS = 2500;
/** How long the other tab may take, which also has to store what it holds. */
const GIVING_WAY_MS = 10_000;

/** What a tab may ask of the one that has the app open. A running call ends only for the second. */
export const WISHES = ["give way", "hang up and give way"] as const;
type Wish = (typeof WISHES)[number];
const IN_CALL = "in a call";

/**
 * The wish is sent after the request for the lock, so that a tab which then starts over waits
 * behind this one.
 */
async function own(wish?: Wish): Promise<BroadcastChannel> {
  const tabs = new BroadcastChannel(OWNERSHIP);
  const refusal = new AbortController();
  tabs.onmessage = ({ data }) => {
    if (data === IN_CALL) refusal.abort(new DatabaseOpenError("in-call", "The other tab calls."));
  };
  const owned = holdLock(OWNERSHIP, wish ? GIVING_WAY_MS : RELOAD_MS, refusal.signal);
  if (wish) tabs.postMessage(wish);
  await owned;
  return tabs;
}

/**
 * Makes this tab the device's only owner and fills the stores; the database engine loads beside
 * the app. Rejects with a `DatabaseOpenError`: "another-tab", "in-call", "refused" or "storage". With
 * a `wish` a tab that has the app open starts over, and finds it taken.
 */
export async function openBrowserDevice({ wish, shelfOf }: OpenOptions = {}): Promise<Device> {
  const engine = databaseWorker();
  try {
    const tabs = await own(wish);
    const systemCalls = createSystemCalls();
    const device = await assemble(engine.send, systemCalls, shelfOf);
    if (!shelfOf) await device.settings.whenComplete();
    tabs.onmessage = ({ data }) => {
      const isKept = data === "give way" && systemCalls.isInCall();
      if (isKept) tabs.postMessage(IN_CALL);
      // A newer release would take the place of the one with which the other tab has just begun.
      else void Promise.allSettled([device.settings.flush()]).then(() => location.reload());
    };
    return device;
  } catch (error) {
    // Left alone, the engine would take the files as soon as the other tab has closed.
    endDatabaseWorker();
    throw asOpenError(error);
  }
}

async function assemble(
  sendToEngine: SendToEngine,
  systemCalls: SystemCalls,
  shelfOf: (key: string) => Shelf = () => "start",
): Promise<Device> {
  const database = connectToEngine(sendToEngine);
  const [store, fileStore] = await Promise.all([
    openSealedStore((name) =>
      name.startsWith(SETTING) ? shelfOf(name.slice(SETTING.length)) : "start",
    ),
    openFileStore(),
  ]);
  const { settings, credentials, installation, uniqueId } = createKeyValues(
    store.values,
    store.save,
    store.later,
  );
  const files = createFiles(fileStore);
  const appState = watchAppState();

  const routes = createRoutes();
  const callMedia: CallMedia = {
    ...routes,
    open: openMedia,
    onMediaLost,
    connect: (configuration, events) => connectPeer(configuration, events, routes),
  };

  // Writes never wait for a timer, so all that can be left to store is what failed before.
  appState.onChange(() => void settings.flush());
  keepWindowVisible();

  return {
    settings,
    credentials,
    files,
    transfers: browserTransfers,
    backupFiles: createBackupFiles(files, browserTransfers),
    backupScheduler: createBackupScheduler(),
    companion: noCompanion,
    database,
    lastingStorage,
    lastNote,
    ciphers: createBrowserCiphers(),
    info: createInfo(uniqueId),
    appState,
    attention: watchAttention(),
    network: watchNetwork(),
    vibration,
    notifications: createNotifications(),
    sound: createSound(files),
    screen: createScreen(appState, settings),
    links: createLinks(files),
    backKey: createBackKey(),
    biometrics: createBiometrics(installation),
    pickers,
    pictures: createPictures(files),
    videos: createVideos(files),
    camera,
    recorder,
    audio: createAudio(files),
    callMedia,
    systemCalls,
    deviceLinks,
    display: browserDisplay,
    permissions: browserPermissions,
    backgroundTimer: createBrowserBackgroundTimer(),
  };
}

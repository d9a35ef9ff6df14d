/** The credentials for the file store, and the timer that runs during transfers. */
import { device } from "@/device";
import { prefs, secrets } from "../prefs";

const TICK_MS = 100;
const TIMER_LINGERS_MS = 3000;

/** Short-lived credentials for the file store, as the server sends them. */
export interface MediaSession {
  secretAccessKey: string;
  accessKeyId: string;
  sessionToken: string;
  bucketName: string;
  folderName: string;
  expiration: string | number;
}

const SESSION_SECRETS = [
  ["secretAccessKey", "bucketSecretKey"],
  ["accessKeyId", "bucketAccessKey"],
  ["sessionToken", "bucketSessionToken"],
] as const;

const SESSION_SETTINGS = [
  ["bucketName", "bucketName"],
  ["folderName", "bucketFolderName"],
  ["expiration", "bucketExpiry"],
] as const;

/** A field that the server left out keeps its stored value. */
export async function setMediaSession(session?: Partial<MediaSession> | null): Promise<void> {
  for (const [field, key] of SESSION_SETTINGS) {
    const value = session?.[field];
    if (value) prefs[key].set(String(value));
  }
  await Promise.all(
    SESSION_SECRETS.map(([field, name]) => {
      const value = session?.[field];
      return value ? secrets[name].save(value) : undefined;
    }),
  );
}

let runningTasks = 0;
let pendingStop: ReturnType<typeof setTimeout> | undefined;

/** Counts a transfer in. The first one starts the timer that ticks in the background too. */
export function startBackgroundTask(tick: () => void = () => {}): void {
  clearTimeout(pendingStop);
  if (runningTasks === 0) device.backgroundTimer.start(tick, TICK_MS);
  runningTasks += 1;
}

/** Counts a transfer out. The timer outlasts the last one a little, in case another follows. */
export function stopBackgroundTask(): void {
  runningTasks = Math.max(0, runningTasks - 1);
  if (runningTasks > 0) return;
  clearTimeout(pendingStop);
  pendingStop = setTimeout(() => device.backgroundTimer.stop(), TIMER_LINGERS_MS);
}

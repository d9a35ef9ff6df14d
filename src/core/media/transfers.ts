import { device } from "@/device";
import { mediaProgressChannel } from "../channels";
import { emitLocalEvent } from "../events";
import { prefs, secrets } from "../prefs";

const TICK_MS = 100;
const TIMER_LINGERS_MS = 3000;
/** The bubble may not be listening yet when its upload begins. */
const REPEAT_FOR_LATE_BUBBLE_MS = 600;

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

const stalledUploads = new Set<string>();

export function markUploadStalled(created: string): void {
  if (created) stalledUploads.add(created);
}

export function clearUploadStalled(created: string): void {
  stalledUploads.delete(created);
}

export function isUploadStalled(created: string): boolean {
  return stalledUploads.has(created);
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

export function emitCompressionSkipped({ time }: { time: string }): void {
  const announce = () =>
    emitLocalEvent(mediaProgressChannel(time), {
      compressionProgress: 100,
      isCompressing: false,
      mediaProgress: 0,
    });
  announce();
  setTimeout(announce, REPEAT_FOR_LATE_BUBBLE_MS);
}

/** What the call service says of its calls, for somebody who looks into a bad call. */

import { createStore, type Readable } from "@/core/createStore";
import { writeLogToFile } from "@/core/debugLog";
import { getAccurateTime } from "@/core/time/clock";

const LINES_KEPT = 30;

/** Newest first. */
const store = createStore<readonly string[]>([]);
export const callDebugLogs: Readable<readonly string[]> = store;

export function addDebugLog(text: string): void {
  writeLogToFile(`Call service: ${text}`);
  const time = new Date(getAccurateTime()).toISOString().slice(11, 19);
  store.set([`${time} ${text}`, ...store.get()].slice(0, LINES_KEPT));
}

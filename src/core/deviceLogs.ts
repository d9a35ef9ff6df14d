import { device } from "@/device";
import { numberFrom } from "@/wire/fields";
import { createKeyedQueue } from "./async/serial";
import { DEVICE_LOGS, inBackground } from "./debugLog";
import { allOf } from "./events";
import { globalState } from "./globalState";
import { prefs } from "./prefs";
import { getAccurateTime } from "./time/clock";

/** What the database's engine refused, over many starts. */
const DATABASE_LOG = "YARVO_DATABASE";
const KEPT_STARTS = 10;
const KEPT_LINES = 2000;

const inTurn = createKeyedQueue();
const pathOf = (name: string) => `${DEVICE_LOGS}/${name}`;

const timeOf = (line: string) => numberFrom(line.split(" ", 1)[0]);

/** Each line is its time in milliseconds, a blank and the text. One that was cut off is left out. */
async function linesOf(name: string): Promise<string[]> {
  if (!(await device.files.exists(pathOf(name)))) return [];
  return (await device.files.readText(pathOf(name))).split("\n").filter(timeOf);
}

function note(name: string, text: string): void {
  if (!globalState.currentUserDebugLogsEnabled) return;
  const now = getAccurateTime();
  const written = inTurn(name, async () => {
    const lines = await linesOf(name);
    // The time is the entry's key, so two entries of one millisecond would become one.
    const time = Math.max(now, timeOf(lines.at(-1) ?? "") + 1);
    lines.push(`${time} ${text.replaceAll("\n", " ")}`);
    await device.files.write(pathOf(name), lines.slice(-KEPT_LINES).join("\n"));
  });
  // A log that can't be written has nowhere to say so.
  written.catch(() => {});
}

async function dropOldStarts(): Promise<void> {
  const starts = (await getAllLogFiles()).filter((name) => name !== DATABASE_LOG).sort();
  for (const name of starts.slice(0, -KEPT_STARTS)) await deleteLogFile(name);
}

let stopLast = () => {};

/**
 * Notes what the phone's side does from now on: states and faults, never what people write. Every
 * sign-out starts the app over, and this with it.
 */
export function keepDeviceLogs(): void {
  stopLast();
  const start = prefs.STARTUP_LOG_FILENAME.get();
  const noteState = (state: string) => note(start, `The app is ${state}.`);
  const noteLine = () => note(start, `The line is ${device.network.state().type}.`);
  noteState(device.appState.current());
  noteLine();
  stopLast = allOf(
    device.appState.onChange(noteState),
    device.network.onStateChange(noteLine),
    device.settings.onWriteFailure((error) => note(start, `A setting wasn't stored: ${error}`)),
    device.database.onFailure((error) => note(DATABASE_LOG, String(error))),
  );
  inBackground("Dropping old logs", dropOldStarts());
}

export async function getAllLogFiles(): Promise<string[]> {
  return (await device.files.list(DEVICE_LOGS)).map(({ name }) => name);
}

/** Its entries by their time; nothing when there are none. */
export async function getLogFileAllData(name: string): Promise<Record<string, string> | undefined> {
  const lines = await inTurn(name, () => linesOf(name));
  if (lines.length === 0) return undefined;
  return Object.fromEntries(
    lines.map((line) => {
      const blank = line.indexOf(" ");
      return [line.slice(0, blank), line.slice(blank + 1)];
    }),
  );
}

export function deleteLogFile(name: string): Promise<void> {
  return inTurn(name, () => device.files.remove(pathOf(name)));
}

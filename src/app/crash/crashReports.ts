import { postCrashReport } from "@/api/endpoints/crashes";
import { createKeyedQueue } from "@/core/async/serial";
import { inBackground, tolerate } from "@/core/debugLog";
import { device } from "@/device";
import { textFrom } from "@/wire/fields";
import { isRecord, listFrom, recordFrom } from "@/wire/json";
import { crashFacts, escapeHtml, RUNTIME_TAG, reportText } from "./crashText";

const PACKAGE_ID = "com.corvel.app";
/** A fault in a loop must neither fill the disk nor flood the server, nor drown the others. */
const REPORTS_PER_RUN = 20;

const inTurn = createKeyedQueue();
const crashFile = () => `${device.files.folders.documents}/Yarvo_JS.json`;

function post({ mailMessage, stack, fatal }: Record<string, unknown>): Promise<void> {
  return postCrashReport({
    message: textFrom(mailMessage),
    stack: `${RUNTIME_TAG} ${escapeHtml(textFrom(stack))}`,
    fatal: fatal === true,
    key: device.info.uniqueId,
    app: PACKAGE_ID,
  });
}

/** Empty when there is no file, or none that can be read. */
export async function readCrashFile(): Promise<Record<string, unknown>[]> {
  const text = await device.files.readText(crashFile()).catch(() => "");
  return listFrom(text).filter(isRecord);
}

/** Posted at once in the foreground; otherwise kept for the next start. */
export async function reportJsError(message: string, stack: string, fatal: boolean): Promise<void> {
  const facts = crashFacts();
  const key = device.info.uniqueId;
  const record = { ...facts, message, stack, fatal, key, mailMessage: reportText(facts, message) };
  if (facts.appState === "active") return post(record);
  await inTurn("file", async () =>
    device.files.write(crashFile(), JSON.stringify([...(await readCrashFile()), record])),
  );
}

/** Reports the stored crashes. Each of them gets a single try. */
export function reportStoredCrashes(): Promise<void> {
  return inTurn("file", async () => {
    if (device.appState.current() !== "active" || !(await device.files.exists(crashFile()))) return;
    for (const record of await readCrashFile()) {
      await tolerate("Reporting a crash", post(record));
    }
    await device.files.remove(crashFile());
  });
}

export function watchForCrashes(): void {
  const reported = new Set<unknown>();
  function report(error: unknown): void {
    const { message, stack } = error instanceof Error ? error : recordFrom({ message: error });
    if (reported.has(message) || reported.size >= REPORTS_PER_RUN) return;
    reported.add(message);
    const sent = reportJsError(
      textFrom(message) || "Unknown error",
      textFrom(stack) || "No stack",
      false,
    );
    inBackground("Reporting a crash", sent);
  }
  // The browser's own notices, such as that of a late resize, come without an error.
  addEventListener("error", ({ error }) => error !== null && report(error));
  addEventListener("unhandledrejection", ({ reason }) => report(reason));
}

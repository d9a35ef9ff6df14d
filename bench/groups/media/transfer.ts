/*
 * Measures how long a document takes from one phone to another, and how far the browser's memory
 * grows while a large file goes up and down again. The document is timed against a plain upload
 * and download of the same file. Memory is sampled from outside the browser, by asking the
 * operating system about its processes while the round trip runs. The two measurements share one
 * world but run in turn, so that neither loads the machine during the other.
 */
import { execFile } from "node:child_process";
import { promisify } from "node:util";
import { delay } from "@/core/async/deadline";
import type { Phone } from "../../../e2e/harness";
import { createWorld } from "../../../e2e/harness/world";
import { type Figure, type Measure, median, repeat } from "../../figure";

type Probe = typeof import("./transfer.probe");

const MB = 1024 * 1024;
const RUNS = 3;
const DOCUMENT_MB = 50;
const GOAL_FACTOR = 3;
const LARGE_MB = 150;
const GOAL_GROWTH_MB = 60;
const SAMPLE_EVERY_MS = 20;

async function measureDocument(sender: Phone, receiver: Phone): Promise<Figure> {
  const [ada, ben] = [sender.probe<Probe>(), receiver.probe<Probe>()];
  const [adaNumber, benNumber] = await Promise.all([ada.signUp(), ben.signUp()]);
  await Promise.all([ada.addFriend(benNumber), ben.addFriend(adaNumber)]);
  const path = "/documents/Yarvo/document.pdf";
  await ada.makeFile(path, DOCUMENT_MB * MB);

  const timings = await repeat(RUNS, async () => {
    // Receiving starts along with sending, so the time covers both phones at work at once, from
    // the press to the opened file.
    const [sent, got] = await Promise.all([ada.send(benNumber, [path]), ben.receive(adaNumber)]);
    if (got.failure) throw new Error(got.failure);
    const { pressedAt, address } = await ada.uploadPlainly(path);
    // Both spans begin on the sender and end on the receiver, hence the moments instead of
    // durations.
    return {
      ms: got.openedAt - sent.pressedAt,
      bare: (await ben.downloadPlainly(address)) - pressedAt,
    };
  });
  const value = median(timings.map(({ ms }) => ms));
  const bare = median(timings.map((timing) => timing.bare));
  const goal = { text: `at most ${GOAL_FACTOR} times bare`, isMet: value <= bare * GOAL_FACTOR };
  return { name: "media.transfer", value, unit: "ms", bare, goal };
}

/** The megabytes that all of the browser's processes hold. */
async function meterOf({ page }: Phone): Promise<() => Promise<number>> {
  const session = await page.context().browser()?.newBrowserCDPSession();
  if (!session) throw new Error("The browser didn't name its processes");
  const { processInfo } = await session.send("SystemInfo.getProcessInfo");
  // The processes are listed once. One that starts later isn't measured.
  const ids = processInfo.map(({ id }) => id).join();
  return async () => {
    const { stdout } = await promisify(execFile)("ps", ["-o", "rss=", "-p", ids]);
    // The output has one number of kilobytes per line, and the empty end counts as 0:
    // "2048\n1024\n" gives 2 + 1 + 0 = 3 MB.
    return stdout.split("\n").reduce((sum, kilobytes) => sum + Number(kilobytes) / 1024, 0);
  };
}

async function measureMemory(phone: Phone): Promise<Figure> {
  const path = "/cache/large";
  await phone.probe<Probe>().makeFile(path, LARGE_MB * MB);
  // What making the file left behind would be freed meanwhile, and hide the growth.
  await phone.restart();
  // Asked for anew, since the phone has restarted since the file was made.
  const probe = phone.probe<Probe>();
  await probe.signUp();
  const read = await meterOf(phone);
  const before = await read();
  // Starting from the first reading keeps the growth from falling below zero.
  let most = before;
  let isOver = false;
  async function watch(): Promise<void> {
    // The pause comes after each reading, so samples lie further apart than the delay alone, and a
    // peak between two of them goes unseen.
    for (; !isOver; await delay(SAMPLE_EVERY_MS)) most = Math.max(most, await read());
  }
  // The flag is set even when the round trip fails. Otherwise the watch would go on forever.
  await Promise.all([watch(), probe.roundTrip(path).finally(() => (isOver = true))]);
  const value = most - before;
  const goal = { text: `at most ${GOAL_GROWTH_MB} MB`, isMet: value <= GOAL_GROWTH_MB };
  return { name: "media.memory", value, unit: "MB", goal };
}

export const measureTransfers: Measure = async () => {
  const probe = new URL("./transfer.probe.ts", import.meta.url);
  const world = await createWorld({ app: false, probe });
  try {
    const [ada, ben] = await Promise.all([world.phone("phone-a"), world.phone("phone-b")]);
    // The third phone is opened only once the document has been measured.
    return [await measureDocument(ada, ben), await measureMemory(await world.phone("phone-c"))];
  } finally {
    await world.close();
  }
};

import { setTimeout as pause } from "node:timers/promises";
import type { Phone } from "../../../e2e/harness/phone";
import { unlock } from "../../../e2e/steps/accounts";
import { median, repeat } from "../../figure";

const OPENINGS = 5;
/** From seeing the chat list to the finger on a row. */
const REACH_MS = 500;

export async function startAnew(phone: Phone): Promise<void> {
  await phone.restart();
  await unlock(phone);
}

/** From the tap to the newest message, each time in a fresh start of the app. */
export async function timeOpenings(phone: Phone, chatId: string, newest: string) {
  const probe = phone.probe<typeof import("./probe")>();
  const samples = await repeat(OPENINGS, async () => {
    await startAnew(phone);
    await phone.page.getByTestId(`chatRow_${chatId}`).waitFor();
    await pause(REACH_MS);
    const ms = await probe.timeOpening(chatId, newest);
    return { ms, bare: await probe.timeBareOpening(chatId) };
  });
  return {
    value: median(samples.map(({ ms }) => ms)),
    unit: "ms",
    bare: median(samples.map(({ bare }) => bare)),
  };
}

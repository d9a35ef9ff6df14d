import { device } from "@/device";
import { within } from "../async/within";

/** What the app itself opens in front of its own screens. */
type Opened = "prompt" | "picker" | "shareSheet";

/** A person who leaves a picker open for longer has left the app as well. */
export const ANSWERED_WITHIN_MS = 5 * 60_000;

const exemptions = new Set<{ what: Opened; isInForce: () => boolean }>();

export function hasOpened(...kinds: Opened[]): boolean {
  return [...exemptions].some(({ what, isInForce }) => kinds.includes(what) && isInForce());
}

/** True even if the picker has been open for too long. What is picked then arrives behind the lock. */
export const isAnswerAwaited = () => exemptions.size > 0;

/**
 * The system's prompt, picker or share sheet may send the app to the background, which must then
 * neither lock nor disconnect it. Each exemption ends with its own `visit`, however that ends, or
 * the next real leaving wouldn't lock either.
 */
export async function whileAway<Answer>(
  what: Opened,
  visit: () => Promise<Answer>,
): Promise<Answer> {
  const exemption = { what, isInForce: within(ANSWERED_WITHIN_MS) };
  exemptions.add(exemption);
  try {
    return await visit();
  } finally {
    exemptions.delete(exemption);
  }
}

/** Hears of each return after so long that somebody else may hold the phone. */
export function onLongAbsence(listener: () => void): () => void {
  let isShort = () => true;
  return device.appState.onChange((state) => {
    if (state === "background") isShort = within(ANSWERED_WITHIN_MS, device.appState.since());
    else if (!isShort()) listener();
  });
}

/** The app is in front again. Only a picker may hide it once more before it answers. */
export function endAway(): void {
  for (const exemption of exemptions) if (exemption.what !== "picker") exemptions.delete(exemption);
}

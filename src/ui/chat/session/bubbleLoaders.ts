import { withDeadline } from "@/core/async/deadline";
import { logFailure } from "@/core/debugLog";
import type { MessageRecord } from "@/wire/records/message";

/** All that comes in a chat waits for this. After it, a row with a stand-in is better than none. */
const PATIENCE_MS = 1000;

const loaders = new Map<string, () => Promise<void>>();

/** Has `load`, which never rejects, fetch the bubble's code with the first message of this type. */
export function loadWith(type: string, load: () => Promise<void>): void {
  loaders.set(type, load);
}

async function loadInTime(type: string): Promise<void> {
  const load = loaders.get(type);
  if (!load) return;
  try {
    await withDeadline(load(), PATIENCE_MS, `Loading the bubble of "${type}"`);
  } catch (error) {
    // From now on its rows load it themselves.
    loaders.delete(type);
    logFailure("Waiting for a bubble", error);
  }
}

/**
 * Loads bubbles ahead, so that rows have their real height from the first drawing. Gives up on a slow line. Called
 * while a message is being made, it has either done so by the time of "Send".
 */
export async function loadBubblesFor(
  messages: readonly Pick<MessageRecord, "type">[],
): Promise<void> {
  await Promise.all([...new Set(messages.map(({ type }) => type))].map(loadInTime));
}

/** Friends' small pictures. No record at hand holds them: all of them would hold up each start. */
import { inBackground } from "@/core/debugLog";
import { channel, emitLocalEvent, subscribeTo } from "@/core/events";
import { createAccountMemory, currentAccount } from "../engine/account";
import { readRows } from "../engine/execute";

/** Pictures by padded number; empty for a friend who has none. */
const memory = createAccountMemory(() => ({
  pictures: new Map<string, string>(),
  wanted: new Set<string>(),
}));

const changed = channel("friendPicturesChanged");

/** The result ends the subscription. */
export const onPicturesChanged = (listener: () => void) => subscribeTo(changed, listener);

/** Call it after a change. A picture that nobody has asked for yet is left to the database. */
export function renewPicture(account: string, number: string, picture = ""): void {
  const { pictures } = memory.of(account);
  if (!pictures.has(number) || pictures.get(number) === picture) return;
  pictures.set(number, picture);
  emitLocalEvent(changed);
}

async function load(account: string, numbers: readonly string[]): Promise<void> {
  const { pictures } = memory.of(account);
  const rows = await readRows<{ userNumber: string; thumbBase64: string | null }>(
    `SELECT userNumber, thumbBase64 FROM friends
     WHERE friendOf = ? AND userNumber IN (SELECT value FROM json_each(?))`,
    [account, JSON.stringify(numbers)],
  );
  const found = new Map(rows.map((row) => [row.userNumber, row.thumbBase64]));
  for (const number of numbers) pictures.set(number, found.get(number) ?? "");
  emitLocalEvent(changed);
}

async function loadWanted(account: string): Promise<void> {
  // Waits for a moment, since a list that draws asks for many pictures, one after the other.
  await Promise.resolve();
  const { wanted } = memory.of(account);
  const numbers = [...wanted];
  wanted.clear();
  await load(account, numbers);
}

/**
 * `undefined` for a picture that isn't in memory yet, which is then read and announced; empty where
 * there is none.
 */
export function pictureAtHand(number: string): string | undefined {
  const account = currentAccount();
  if (!number || !account) return "";
  const { pictures, wanted } = memory.of(account);
  const picture = pictures.get(number);
  if (picture === undefined) {
    wanted.add(number);
    if (wanted.size === 1) inBackground("Reading friends' pictures", loadWanted(account));
  }
  return picture;
}

const READ_AT_ONCE = 200;

/** Of everybody, bit by bit, so that no list comes up without them. */
export async function loadPictures(account: string, numbers: readonly string[]): Promise<void> {
  const { pictures } = memory.of(account);
  const missing = numbers.filter((number) => !pictures.has(number));
  for (let at = 0; at < missing.length && account === currentAccount(); at += READ_AT_ONCE) {
    await load(account, missing.slice(at, at + READ_AT_ONCE));
  }
}

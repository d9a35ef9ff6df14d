/** Friends' small pictures, which are read when somebody is drawn: all of them would hold up each start. */
import { inBackground } from "@/core/debugLog";
import { createChatID, partnerInChat } from "@/wire/chatId";
import { createAccountMemory, currentAccount } from "../engine/account";
import { noteChatChange } from "../engine/announcing";
import { readRows } from "../engine/execute";

/** By padded number; empty for whoever has none. */
const memory = createAccountMemory(() => ({
  pictures: new Map<string, string>(),
  wanted: new Set<string>(),
}));

/** After a change. One that nobody has asked for yet is left to the database. */
export function renewPicture(account: string, number: string, picture = ""): void {
  const { pictures } = memory.of(account);
  if (pictures.has(number)) pictures.set(number, picture);
}

async function load(account: string, numbers: readonly string[]): Promise<void> {
  const { pictures } = memory.of(account);
  const rows = await readRows<{ userNumber: string; thumbBase64: string | null }>(
    `SELECT userNumber, thumbBase64 FROM friends
     WHERE friendOf = ? AND userNumber IN (SELECT value FROM json_each(?))`,
    [account, JSON.stringify(numbers)],
  );
  for (const { userNumber, thumbBase64 } of rows) pictures.set(userNumber, thumbBase64 ?? "");
}

async function loadWanted(account: string): Promise<void> {
  // Whoever draws asks for many, one after the other.
  await Promise.resolve();
  const { pictures, wanted } = memory.of(account);
  const numbers = [...wanted];
  wanted.clear();
  await load(account, numbers);
  for (const number of numbers) {
    if (!pictures.get(number)) pictures.set(number, "");
    else noteChatChange({ account, chatId: createChatID(account, number), part: "partner" });
  }
}

/** One that isn't here yet is announced as a change of the friend. */
export function pictureAtHand(account: string, number: string): string | undefined {
  const { pictures, wanted } = memory.of(account);
  const picture = pictures.get(number);
  if (picture === undefined) {
    wanted.add(number);
    if (wanted.size === 1) inBackground("Reading friends' pictures", loadWanted(account));
  }
  return picture || undefined;
}

/** Of everybody in the chat list, for its first drawing. */
export async function loadPicturesOfChats(account = currentAccount()): Promise<void> {
  const chats = await readRows<{ chatId: string }>(
    "SELECT chatId FROM conversations WHERE isChatFor = ? AND isGroup IS NOT 1",
    [account],
  );
  await load(
    account,
    chats.flatMap(({ chatId }) => partnerInChat(chatId, account) ?? []),
  );
}

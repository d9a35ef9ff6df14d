/** Puts the policy into effect: a flag on each friend, and the account's entry in their chat. */
import { createKeyedQueue } from "@/core/async/serial";
import type { SqlStatement } from "@/device";
import { createChatID } from "@/wire/chatId";
import { conversationMemory } from "../conversations/cache";
import { absorbRow } from "../conversations/change";
import { overlay } from "../conversations/chatLocks";
import { currentAccount, requireAccount } from "../engine/account";
import { readRows, writeAll } from "../engine/execute";
import { friendsInMemory } from "../friends/friendsMap";
import {
  type FriendScreenshotItem,
  isProtectedAgainst,
  type ScreenshotSettings,
  type SsBlockGlobalSetting,
  withFriendPage,
} from "./policy";
import {
  readBlockUponNumbers,
  readPolicy,
  saveBlockUponSsNumbers,
  saveSsBlockGlobalSetting,
} from "./settings";

export interface Protection {
  number: string;
  chatId: string;
  isOn: boolean;
}

const LISTED = "IN (SELECT value FROM json_each(?))";

function switchStatements(all: readonly Protection[], isOn: boolean, account: string) {
  const chosen = all.filter((protection) => protection.isOn === isOn);
  const entry = JSON.stringify({ [account]: isOn });
  return [
    {
      sql: `UPDATE friends SET ssBlockEnabled = ? WHERE friendOf = ? AND userNumber ${LISTED}`,
      params: [isOn, account, JSON.stringify(chosen.map(({ number }) => number))],
    },
    {
      // Chats that already agree are left out, or every page of a re-sync would rewrite them all.
      sql: `UPDATE conversations SET ${overlay("enableChatLock")}
            WHERE isChatFor = ? AND chatId ${LISTED} AND NOT instr(coalesce(enableChatLock, ''), ?)
            RETURNING *`,
      params: [
        entry,
        account,
        JSON.stringify(chosen.map(({ chatId }) => chatId)),
        entry.slice(1, -1),
      ],
    },
  ] satisfies SqlStatement[];
}

/** Writes before its first wait, so that it can share a commit. */
export async function protectFriends(
  protections: readonly Protection[],
  account: string,
): Promise<void> {
  const friends = friendsInMemory(account);
  const memory = conversationMemory(account);
  const results = await writeAll(
    [true, false].flatMap((isOn) => switchStatements(protections, isOn, account)),
  );
  for (const row of results.flatMap(({ rows }) => rows)) absorbRow(memory, row, ["enableChatLock"]);
  for (const { number, isOn } of protections) {
    const friend = friends.get(number);
    if (friend) friend.ssBlockEnabled = isOn;
  }
}

/** What the settings mean for each friend, in the contacts or not. */
export async function protectionsUnder(
  settings: ScreenshotSettings,
  account: string,
): Promise<Protection[]> {
  const friends = await readRows<{ userNumber: string }>(
    "SELECT userNumber FROM friends WHERE friendOf = ?",
    [account],
  );
  return friends.map(({ userNumber: number }) => ({
    number,
    chatId: createChatID(account, number),
    isOn: isProtectedAgainst(settings, number),
  }));
}

export async function applyGlobalSsBlockToFriends(
  policy: SsBlockGlobalSetting,
  account = currentAccount(),
): Promise<void> {
  const blockUponNumbers = await readBlockUponNumbers(account);
  await protectFriends(await protectionsUnder({ ...policy, blockUponNumbers }, account), account);
}

/** Saves the settings and puts them into effect. */
export async function takeOverScreenshotSettings(
  settings: ScreenshotSettings,
  account: string,
): Promise<void> {
  await saveSsBlockGlobalSetting(settings, account);
  await saveBlockUponSsNumbers(settings.blockUponNumbers, account);
  await applyGlobalSsBlockToFriends(settings, account);
}

/** The next page of a re-sync is asked for while this one is applied, and builds on its lists. */
const pageByPage = createKeyedQueue();

/** Rebuilds the settings from one page of the server's friend list. */
export async function syncFriendScreenshotSettings(
  items: readonly FriendScreenshotItem[],
  isFirstPage = false,
  account = requireAccount(),
): Promise<void> {
  await pageByPage(account, async () => {
    const policy = await readPolicy(account);
    const before = isFirstPage
      ? { mode: policy.mode, excludedNumbers: [], specificNumbers: [], blockUponNumbers: [] }
      : { ...policy, blockUponNumbers: await readBlockUponNumbers(account) };
    await takeOverScreenshotSettings(withFriendPage(before, items), account);
  });
}

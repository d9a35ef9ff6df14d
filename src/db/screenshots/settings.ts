import { isMemberOf } from "@/wire/enumeration";
import { ESSBlockMode } from "@/wire/enums";
import { userNumbersFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { padNumber } from "@/wire/numbers";
import { requireAccount } from "../engine/account";
import { writeAll } from "../engine/execute";
import { friendsInMemory } from "../friends/friendsMap";
import { readSetting, settingStatement } from "../settings/settings";
import type { ScreenshotSettings, SsBlockGlobalSetting } from "./policy";

const MODE_SETTING = "ssBlockMode";
const LISTS_SETTING = "ssBlockNumbers";
const BLOCK_UPON_SETTING = "blockUponSsNumbers";

function numbersIn(list: unknown): string[] {
  return userNumbersFrom(list).map(padNumber);
}

function policyFrom(mode: unknown, lists: Record<string, unknown>): SsBlockGlobalSetting {
  return {
    mode: isMemberOf(ESSBlockMode, mode) ? mode : ESSBlockMode.OFF,
    excludedNumbers: numbersIn(lists.excludedNumbers),
    specificNumbers: numbersIn(lists.specificNumbers),
  };
}

/** As another device of the account has sent them. */
export function screenshotSettingsFrom(given: Record<string, unknown>): ScreenshotSettings {
  return { ...policyFrom(given.mode, given), blockUponNumbers: numbersIn(given.blockUponNumbers) };
}

/** Rejects when the policy can't be read: a caller that writes what follows from it mustn't take that for "off". */
export async function readPolicy(account: string): Promise<SsBlockGlobalSetting> {
  const [mode, stored] = await Promise.all([
    readSetting(account, MODE_SETTING),
    readSetting(account, LISTS_SETTING),
  ]);
  return policyFrom(mode, recordFrom(stored));
}

export async function readBlockUponNumbers(account: string): Promise<string[]> {
  return numbersIn(await readSetting(account, BLOCK_UPON_SETTING));
}

/** Rejects when the settings can't be read, since callers change or send them. */
export async function getScreenshotSettings(
  account = requireAccount(),
): Promise<ScreenshotSettings> {
  const [policy, blockUponNumbers] = await Promise.all([
    readPolicy(account),
    readBlockUponNumbers(account),
  ]);
  return { ...policy, blockUponNumbers };
}

/** Only saves; `applyGlobalSsBlockToFriends` puts the policy into effect. */
export async function saveSsBlockGlobalSetting(
  { mode, excludedNumbers, specificNumbers }: SsBlockGlobalSetting,
  account = requireAccount(),
): Promise<void> {
  await writeAll([
    settingStatement(account, MODE_SETTING, mode),
    settingStatement(account, LISTS_SETTING, JSON.stringify({ excludedNumbers, specificNumbers })),
  ]);
}

/** Saves the list and flags its friends. Their protection follows when the policy is next applied. */
export async function saveBlockUponSsNumbers(
  numbers: readonly string[],
  account = requireAccount(),
): Promise<void> {
  const friends = friendsInMemory(account);
  const listed = numbers.map(padNumber);
  const list = JSON.stringify(listed);
  await writeAll([
    settingStatement(account, BLOCK_UPON_SETTING, list),
    {
      sql: `UPDATE friends SET blockUponSsEnabled = userNumber IN (SELECT value FROM json_each(?))
            WHERE friendOf = ?`,
      params: [list, account],
    },
  ]);
  for (const [number, friend] of friends) friend.blockUponSsEnabled = listed.includes(number);
}

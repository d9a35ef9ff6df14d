import { ESSBlockMode } from "@/wire/enums";
import { userNumberFrom } from "@/wire/fields";
import { padNumber } from "@/wire/numbers";
import type { LockMaps } from "@/wire/socket/chatLocks";

export interface SsBlockGlobalSetting {
  mode: ESSBlockMode;
  excludedNumbers: readonly string[];
  specificNumbers: readonly string[];
}

/** The policy, and the friends whose screenshot locks the chat at once. */
export interface ScreenshotSettings extends SsBlockGlobalSetting {
  blockUponNumbers: readonly string[];
}

/** What the server's friend list says about screenshots, for one friend. */
export interface FriendScreenshotItem {
  userNumber?: unknown;
  screenshotPolicy?: unknown;
  screenshotPolicyContact?: unknown;
  blockUponScreenshot?: unknown;
}

/** Each stands at the place that is its code on the server. */
export const MODES = [
  ESSBlockMode.OFF,
  ESSBlockMode.BLOCK_EVERYONE,
  ESSBlockMode.EVERYONE_EXCLUDE,
  ESSBlockMode.SPECIFIC_CONTACT,
] as const;

function modeOf(code: unknown): ESSBlockMode | undefined {
  return MODES.find((_, place) => String(place) === String(code));
}

export function covers(policy: SsBlockGlobalSetting, number: string): boolean {
  switch (policy.mode) {
    case ESSBlockMode.BLOCK_EVERYONE:
      return true;
    case ESSBlockMode.EVERYONE_EXCLUDE:
      return !policy.excludedNumbers.includes(number);
    case ESSBlockMode.SPECIFIC_CONTACT:
      return policy.specificNumbers.includes(number);
    default:
      return false;
  }
}

/** A friend whose screenshots are punished is protected against whatever the mode. */
export function isProtectedAgainst(settings: ScreenshotSettings, number: string): boolean {
  return settings.blockUponNumbers.includes(number) || covers(settings, number);
}

/** What the settings mean for the chat with `friend`. Whoever isn't on the list is let in. */
export function locksUnder(
  settings: ScreenshotSettings,
  friend: string,
  account: string,
): LockMaps {
  const isListed = settings.blockUponNumbers.includes(friend);
  return {
    enableChatLockObj: { [account]: isProtectedAgainst(settings, friend) },
    chatLockedForObj: isListed ? {} : { [friend]: false },
    blockUponSsForObj: { [account]: isListed },
  };
}

/** The settings after one page of the friend list. An item without a policy leaves the mode be. */
export function withFriendPage(
  before: ScreenshotSettings,
  items: readonly FriendScreenshotItem[],
): ScreenshotSettings {
  let { mode } = before;
  const excluded = new Set(before.excludedNumbers);
  const specific = new Set(before.specificNumbers);
  const blockUpon = new Set(before.blockUponNumbers);

  for (const item of items) {
    const number = padNumber(userNumberFrom(item.userNumber));
    if (!number) continue;
    const given = modeOf(item.screenshotPolicy);
    if (given) {
      mode = given;
      excluded.delete(number);
      specific.delete(number);
    }
    if (item.screenshotPolicyContact === true) {
      if (given === ESSBlockMode.EVERYONE_EXCLUDE) excluded.add(number);
      if (given === ESSBlockMode.SPECIFIC_CONTACT) specific.add(number);
    }
    if (item.blockUponScreenshot === true) blockUpon.add(number);
    if (item.blockUponScreenshot === false) blockUpon.delete(number);
  }
  return {
    mode,
    excludedNumbers: [...excluded],
    specificNumbers: [...specific],
    blockUponNumbers: [...blockUpon],
  };
}

import { partnerInChat } from "@/wire/chatId";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { currentUserNumber } from "../account";
import { globalState } from "../globalState";
import { prefs } from "../prefs";
import { isListed } from "./lists";
import { isEnglishAlphabet } from "./text";

export type MaybeNumber = string | null | undefined;

export function isYarvoSupportTeam(userNumber: MaybeNumber): boolean {
  return isListed(globalState.supportTeamQuons, userNumber);
}

export const ifTechSupport = isYarvoSupportTeam;

const OFFICIAL: readonly string[] = Object.values(OFFICIAL_NUMBERS);

/** The people who answer for the server's operator. Nobody reads the official accounts beside them. */
const supportTeam = (): string[] =>
  (globalState.supportTeamQuons.match(/\d{9}/g) ?? []).filter((it) => !OFFICIAL.includes(it));

/** Who can be asked for help in a chat. */
export const findSupporter = (): string | undefined =>
  supportTeam().find((userNumber) => userNumber !== currentUserNumber());

/** The Quon by which people know that the support is writing. */
export function supportNumber(): string {
  const isInChina = globalState.currentRegion.toLowerCase() === "cn";
  const official = isInChina ? OFFICIAL_NUMBERS.supportInChina : OFFICIAL_NUMBERS.support;
  return supportTeam()[0] ?? official;
}

export function ifTechSupportWithLimitedActions(userNumber: MaybeNumber): boolean {
  return isListed(globalState.supportTeamQuonsWithLimitedActions, userNumber);
}

/** The marketing accounts: the server's list once it has sent one. */
export function isSpecialNumber(userNumber: MaybeNumber, includeSupport = false): boolean {
  const numbers = prefs.SPECIAL_YARVO_NUMBERS.get() || globalState.specialNumbers;
  return isListed(numbers, userNumber) || (includeSupport && isYarvoSupportTeam(userNumber));
}

export function filterSpecialNumbersFromFriends(userNumbers: readonly string[] = []): string[] {
  return userNumbers.filter((userNumber) => !isSpecialNumber(userNumber));
}

/** `undefined` for the note to self, and for a chat that isn't between this account and another. */
export function getOtherUserNumberFromChatId(chatId: string): string | undefined {
  const me = currentUserNumber();
  const partner = partnerInChat(chatId, me);
  return partner === me ? undefined : partner;
}

/** A name in other scripts may be a single character. */
export function getMinimumLength(userName: string): number {
  return [...userName].some(isEnglishAlphabet) ? globalState.minimumUserNameLetters : 1;
}

export function isAdmin(
  group: { admin?: string | readonly string[] } | null | undefined,
  userNumber: MaybeNumber = currentUserNumber(),
): boolean {
  return isListed(group?.admin, userNumber);
}

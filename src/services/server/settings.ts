import { apiService } from "@/api";
import { inBackground, logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { device } from "@/device";
import { stickerEngine } from "@/messaging/engines";
import { enumeration } from "@/wire/enumeration";
import type { ServerSetting } from "../ports";
import { showOptionalUpdate, showUpdateModal } from "./updates";
import { addMarketingMessage } from "./welcome";

export const EDAILYLIMITS = enumeration(
  "PUSH_NOTIFICATION_CHANNEL",
  "N_DELIVERY_INTERVAL",
  "LINK_ANDROID_BUILD",
  "STORE_ANDROID_BUILD",
  "OPTIONAL_ANDROID_BUILD",
);

const KEPT_AS_THEY_COME = [
  "YARVO_APP_VERSION_ANDROID",
  "YARVO_APP_VERSION_IOS",
  EDAILYLIMITS.PUSH_NOTIFICATION_CHANNEL,
] as const;

const WELCOME_ACCOUNT = "YarvoTeams";

async function checkStickers(settings: readonly ServerSetting[]): Promise<void> {
  if (!prefs.CLEAR_STICKERS.get()) {
    // The mark is set first, so that a second reply doesn't start the reset again.
    prefs.CLEAR_STICKERS.set(true);
    await dbService.clearStickers();
    await device.files.remove(globalState.stickersDirectory);
  }
  await device.files.mkdir(globalState.stickersDirectory);
  await stickerEngine.ask((stickers) => stickers.proceedStickersValidation(settings));
}

/** Throws at the first required item that is missing; what was stored before it stays. */
export function applyServerSettings(settings: readonly ServerSetting[]): void {
  inBackground("Checking the stickers", checkStickers(settings));

  const find = (key: string) => settings.find(({ itemKey }) => itemKey === key)?.itemValue;
  const required = (key: string): string => {
    const value = find(key);
    if (value === undefined) throw new Error(`The server's settings lack ${key}`);
    return value;
  };
  // What isn't a number demands no update.
  const build = (key: string) => Number.parseInt(required(key), 10) || 0;

  for (const key of KEPT_AS_THEY_COME) prefs[key].set(required(key));
  // Earlier servers send none of these settings.
  prefs.SUPPORT_EMAIL.set(find("SUPPORT_EMAIL") ?? "");
  prefs.HAS_TUTORIALS.set(find("HAS_TUTORIALS") === "true");
  prefs.HAS_TRANSLATOR.set(find("HAS_TRANSLATOR") === "true");
  const { isSideLoadedApk } = globalState;
  const interval = find(EDAILYLIMITS.N_DELIVERY_INTERVAL);
  if (isSideLoadedApk && interval !== undefined) {
    prefs.N_DELIVERY_INTERVAL.set(interval);
  }
  globalState.currentStoreVersion = build(
    isSideLoadedApk ? EDAILYLIMITS.LINK_ANDROID_BUILD : EDAILYLIMITS.STORE_ANDROID_BUILD,
  );
  globalState.optionalCurrentStoreVersion = build(EDAILYLIMITS.OPTIONAL_ANDROID_BUILD);
  showUpdateModal();
  showOptionalUpdate();
}

/** Fetches the server's settings and follows them. The app runs on without, so it never rejects. */
export async function getDailyMessages(): Promise<void> {
  try {
    const reply = await apiService.getSettings();
    if (reply.status === "ok") applyServerSettings(reply.data);
  } catch (error) {
    logFailure("Taking the server's settings", error);
  }
}

async function loadOfficialAccounts(account: string | null): Promise<void> {
  const reply = await apiService.getMarketingNumDetail();
  if (reply.status !== "ok" || reply.data.length === 0) return;
  const numbers = reply.data.map(({ userNumber }) => userNumber);
  prefs.SPECIAL_YARVO_NUMBERS.set(JSON.stringify(numbers));

  const team = reply.data.find(({ name }) => name === WELCOME_ACCOUNT);
  if (!team || !account) return;
  const { userNumber, name } = team;
  // The chat list takes his name from here. Else it would show his number and look him up, which makes him a friend.
  const isHere = account === globalState.currentUser;
  if (isHere && !dbService.getFriendInPreferences(userNumber, account)) {
    dbService.setFriendInPreferences({ userNumber, userName: name, userAlias: name }, account);
  }
  const isOwed = prefs.WELCOME_OWED.of(account);
  if (!isOwed.get()) return;
  // First, or another answer that comes meanwhile would plant it twice.
  isOwed.remove();
  await addMarketingMessage(userNumber, account);
}

/**
 * The official accounts, the security questions and the settings. Never rejects. The welcome chat comes with the first
 * answer after it was asked for.
 */
export async function initAppMetaData(addWelcomeConversation = false): Promise<void> {
  const account = globalState.currentUser;
  if (account && addWelcomeConversation) prefs.WELCOME_OWED.of(account).set(true);
  const outcomes = await Promise.allSettled([
    loadOfficialAccounts(account),
    apiService.loadSecurityQuestions(),
    getDailyMessages(),
  ]);
  for (const outcome of outcomes) {
    if (outcome.status === "rejected") logFailure("Loading the app's data", outcome.reason);
  }
}

/** An account that can be wiped from afar shows nothing while the order could not reach it. */
import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { mayShowChats, setCoverShown } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { inBackground, tolerate } from "@/core/debugLog";
import { subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { resumeAfterUnlock } from "@/services/security/afterUnlock";
import { initAppMetaData } from "@/services/server/settings";

let lastCheck = 0;

function isServerReached(): Promise<boolean> {
  const reached = apiService.checkHeartBeat().then(() => true);
  return tolerate("Reaching the server", reached, false);
}

function showCover(isShown: boolean): void {
  const isLifted = globalState.showedStealthCover && !isShown;
  setCoverShown("showedStealthCover", isShown);
  // Within the skip window no PIN follows that would take up what waited under it.
  if (isLifted && currentUserNumber() && mayShowChats()) resumeAfterUnlock();
}

/** Resolves with whether the app may show. Only the latest check decides. */
export async function validateStealthWipeout(): Promise<boolean> {
  const check = ++lastCheck;
  const mayShow = !corvelService.get().stealthWipeout || (await isServerReached());
  if (check === lastCheck) showCover(!mayShow);
  return mayShow;
}

export async function onTryAgain(): Promise<void> {
  if (await validateStealthWipeout()) inBackground("Loading the settings", initAppMetaData());
}

/** Once, before the first connection. */
export function listenForStealthChecks(): void {
  subscribeTo(EListners.stealthWipeout, () => void validateStealthWipeout());
}

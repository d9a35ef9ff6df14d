import { mayShowChats, setHeldUp } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { EListners } from "@/core/channels";
import { type Corvel, corvelService } from "@/core/corvel";
import { callingMedium } from "@/core/corvel/callingMedium";
import { inBackground, tolerate } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { navigationEmit } from "@/core/navigation";
import { type Pref, prefs } from "@/core/prefs";
import { endStart } from "@/core/state/startedUp";
import { getChatsForActiveTab } from "@/messaging/chats/tabs";
import { emitUserDetail } from "@/messaging/friends/ownDetails";
import { checkAndResetNavigation, shiftOneTimePrefToken } from "@/services/device/preferences";
import { getCurrentAppVersion, getIntAppVersion } from "@/services/server/versions";
import { tellFriendsWhatIsOwed } from "@/services/session/announce";
import { revealApp } from "../firstScreen";
import { openBehindLock } from "./listFirst";
import { isListOpen } from "./listOpen";
import { type StartRoute, startRouteOf } from "./startRoute";

let hasCallingMediumChanged = false;

/** A change goes out with the next announcement of the version. */
export function noteCallingMedium(record: Corvel): void {
  if (record.callingMedium && record.callingMedium !== callingMedium()) {
    hasCallingMediumChanged = true;
  }
}

function once(done: Pref<boolean, true>, step: () => void): void {
  if (done.get()) return;
  step();
  done.set(true);
}

function announceVersion(): void {
  const isUpdated = getCurrentAppVersion("CURRENT_APP_VERSION") !== Number(getIntAppVersion());
  if (isUpdated || hasCallingMediumChanged) {
    const announced = emitUserDetail({ updatedBy: "newAppVersionUpdated" });
    inBackground("Announcing the version", announced);
  }
  hasCallingMediumChanged = false;
  inBackground("Telling friends what they missed", tellFriendsWhatIsOwed());
}

function openLocks(): void {
  const isBiometric = prefs.isBiometricEnabledForUnlock.get();
  prefs.hideInActiveView.set(isBiometric);
  emitLocalEvent(EListners.openSecurityPin);
  emitLocalEvent(EListners.passCodeSecurityListner, true);
}

async function goForward(routeName: NonNullable<StartRoute["routeName"]>): Promise<void> {
  const isSameAccount = watchAccount();
  const reading = getChatsForActiveTab(globalState.activeTab);
  const chats = await tolerate("Reading the first chats", reading);
  if (!isSameAccount()) return;
  const phone = corvelService.get().phoneNumber ?? "";
  const params = { isFromLogin: true, phone, chats, screenName: "init" as const };
  navigationEmit({ type: "reset", routeName, params });
}

/** Routes a signed-in account, from its record as it stands. */
export function redirectWithNormalFlow(): void {
  announceVersion();
  once(prefs.SHIFT_PREF_TOKEN_V1, () =>
    inBackground("Sealing the tokens", shiftOneTimePrefToken()),
  );

  // The PIN was typed so early that the list came ahead of all this. Nothing else was due.
  if (mayShowChats()) {
    checkAndResetNavigation();
    endStart();
    return;
  }
  const { isLocked, routeName } = startRouteOf(
    corvelService.get(),
    globalState.showedDoNotCloseModal,
  );
  if (!routeName) {
    // The lock leads on only where nobody has yet. The list may be drawn behind it already.
    if (!isListOpen()) globalState.isMovedForward = false;
    checkAndResetNavigation();
  }
  setHeldUp(false);
  // A change of keys asks for the PIN before it begins.
  if (isLocked && !mayShowChats()) openLocks();
  if (routeName) inBackground("Leaving the splash", goForward(routeName));
  else inBackground("Drawing the chat list", openBehindLock());
  // That page takes over a PIN that was typed ahead of it, and shows itself.
  if (isLocked || routeName !== "verifyPin") revealApp();
  endStart();
}

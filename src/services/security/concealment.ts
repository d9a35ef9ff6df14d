/** What the decoy and the reverse PIN share: the app opens, and shows nothing. */
import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { isDecoyKept, isUnderDecoy, setConcealing } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { inBackground, tolerate } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { uuidv4 } from "@/core/helpers/random";
import { navigationEmit, Screens } from "@/core/navigation";
import { EChatFilterTabs } from "@/core/state/chats";
import type { Typed } from "@/core/typed";
import { dbService } from "@/db";
import { createHash } from "@/wire/digest";
import { showMainSpinner } from "../device/spinner";
import { servicePorts } from "../ports";
import { ownPin, reversed } from "./ownPin";
import { isDecoy } from "./pinMeaning";
import { clearShownContent, screensReplaced } from "./shownContent";
import { closeSkipWindow, isUnlockWaived, stopSkippingPin } from "./skipWindow";

let concealingPin = "";

/** Whoever looks on must find that this PIN is the account's, wherever the app asks for it. */
export async function noteConcealingPin(entry: Typed): Promise<void> {
  concealingPin = await createHash(entry);
}

/** Whether the empty app was opened with this PIN, be it before the last start. */
export async function hasOpenedEmptyApp(entry: Typed): Promise<boolean> {
  const digest = await createHash(entry);
  return digest === concealingPin || (isUnderDecoy() && isDecoy(digest, corvelService.get()));
}

export type UnlockTarget = typeof Screens.messages | typeof Screens.twoFactorVerification;

/** Enters the mode, and stores the mark by which the next real PIN knows to tell the server. */
export async function setReversePinApplied(by?: "decoy"): Promise<void> {
  setConcealing(true, by);
  const marking = tolerate("Marking the reverse mode", dbService.markConcealed());
  // An open skip window would open the real app at the next start. Mostly none is, and nobody waits for that.
  const wasWaived = isUnlockWaived();
  // What a decoy finds chosen at the lock is its owner's.
  const closed = by === "decoy" ? closeSkipWindow() : stopSkippingPin();
  const closing = tolerate("Closing the skip window", closed);
  await Promise.all([marking, wasWaived && closing]);
}

/** Restores the mode from its mark at a start. Never rejects. */
export async function getReversePinApplied(): Promise<void> {
  const mark = await tolerate("Reading the reverse mark", dbService.isMarkedConcealed());
  if (mark) globalState.reverPinAppliedPreviosuly = true;
}

/** Ends the mode and deletes its mark. */
export async function removeReversePinApplied(): Promise<void> {
  setConcealing(false);
  globalState.reverPinAppliedPreviosuly = false;
  await dbService.unmarkConcealed();
}

/** Tells the server which PIN was entered last: the real one, or its reverse. */
export async function reportPin(isReversed: boolean) {
  const usernumber = currentUserNumber();
  const PIN = await createHash(isReversed ? reversed(ownPin()) : ownPin());
  return apiService.reportEnteredPin({ usernumber, PIN });
}

/** Deletes the mark and reports the PIN, without waiting for the server. */
export async function verifyPinHashed(isReversed: boolean): Promise<void> {
  globalState.reverPinAppliedPreviosuly = false;
  inBackground("Reporting the PIN", reportPin(isReversed));
  await dbService.unmarkConcealed();
}

async function replaceScreens(target: UnlockTarget): Promise<void> {
  emitLocalEvent(EListners.closeAllModals);
  globalState.activeTab = EChatFilterTabs.Messages;
  navigationEmit({
    type: "reset",
    routeName: target,
    params: { action: "destroy", chats: [] },
    key: uuidv4(),
  });
  // Screens go at once, and layers slide out. Without any the decoy comes as quickly as the real app does.
  if (servicePorts.hasLayersUnderLock()) await screensReplaced();
}

/**
 * Replaces whatever was open by an empty chat list, unless somebody comes back to a decoy. Resolves once the lock may
 * lift.
 */
export async function openEmptyApp(target: UnlockTarget): Promise<void> {
  // The owner's work may go on for as long as the empty app is open.
  showMainSpinner(false);
  clearShownContent();
  if (!isDecoyKept() || target !== Screens.messages) await replaceScreens(target);
  // What the real account had to say while the lock was up.
  alertService.dismissAll();
}

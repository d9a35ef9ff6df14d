/** How the lock's don't-ask switch stands: on, until somebody turns it off. The decoy PIN has a choice of its own. */
import { currentUserNumber } from "@/core/account";
import { isUnderDecoy } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { skipHoursOf } from "@/core/state/options";

const ownChoice = () => prefs.DONT_ASK_PIN.of(currentUserNumber());
const decoysChoice = () => prefs.DONT_ASK_DECOY_PIN.of(currentUserNumber());
const decoysHours = () => prefs.DONT_ASK_DECOY_HOURS.of(currentUserNumber());
const skippedDecoy = () => prefs.DECOY_PIN_SKIPPED.of(currentUserNumber());

/** Earlier releases kept one choice for all accounts on the phone. */
const getOwnersChoice = (): boolean =>
  ownChoice().isStored() ? ownChoice().get() : prefs.isPinDisabledByMe.get();

/** After a decoy PIN it stands as that has left it, or whoever looks on would know which PIN it was. */
export const getDontAskChoice = (): boolean =>
  decoysChoice().isStored() ? decoysChoice().get() : getOwnersChoice();

/**
 * Whether the switch is on by its owner's wish, as he types his PIN. He may not have looked at it since somebody has
 * turned it on with the decoy PIN.
 */
export const isOwnersWish = (isOn: boolean): boolean =>
  isOn && (getOwnersChoice() || !getDontAskChoice());

/** For whoever has just typed a PIN, or turns it off. What is chosen under a decoy is kept apart from the owner's choice. */
export function setDontAskChoice(isOn: boolean): void {
  if (isUnderDecoy()) {
    decoysChoice().set(isOn);
    return;
  }
  if (decoysChoice().isStored()) decoysChoice().remove();
  if (decoysHours().isStored()) {
    decoysHours().remove();
    // Ahead of the window that may open now.
    globalState.disablePinDuration = 60 * skipHoursOf(currentUserNumber());
  }
  stopSkippingDecoy();
  ownChoice().set(isOn);
}

/** From the next start on. */
export function setDontAskHours(hours: number): void {
  const chosen = isUnderDecoy() ? decoysHours() : prefs.DONT_ASK_HOURS.of(currentUserNumber());
  chosen.set(hours);
}

/** Whether it is the decoy PIN that isn't asked for again. Not if its owner has given that up, or has another one. */
export function isDecoySkipped({ isDecoyPinEnabled, decoyPin } = corvelService.get()): boolean {
  return Boolean(isDecoyPinEnabled && decoyPin) && skippedDecoy().get() === decoyPin;
}

export const skipDecoy = () => skippedDecoy().save(corvelService.get().decoyPin ?? "");

export function stopSkippingDecoy(): void {
  if (skippedDecoy().isStored()) skippedDecoy().erase();
}

/** What the settings say. The PIN may be due all the same: `skipWindow.ts` decides that. */
export const isPinSkipped = (user = corvelService.get()): boolean =>
  Boolean(user.pinDisabled) || isDecoySkipped(user);

/**
 * The account's PIN was changed on another device, perhaps because somebody knows the former one, who may have this
 * phone. The server says so to a device that hasn't shown the new PIN, first of all with the token that it needs since.
 * The lock goes up at once, the server judges what is typed there, and what waits to be sent stays here until it has
 * accepted a PIN.
 */
import { PINLENGTH } from "@/wire/enums";
import { numberFrom, textFrom } from "@/wire/fields";
import type { AccountRecord } from "@/wire/records/account";
import type { NewPinWord } from "@/wire/records/newPin";
import { currentUserNumber } from "./account";
import { isEmptyAppOpen, subscribeToLock } from "./appLock";
import { EListners } from "./channels";
import { corvelService, ownRecord } from "./corvel";
import { inBackground } from "./debugLog";
import { emitLocalEvent } from "./events";
import { globalState } from "./globalState";
import { prefs } from "./prefs";

export const pinLengthOf = ({ pinStatus }: Pick<AccountRecord, "pinStatus">) =>
  pinStatus === PINLENGTH.SIX ? 6 : 4;

/** The PIN's last change, as the own record keeps it: its time in seconds is empty for never. */
export function pinChangeOf({ changedPinDT, changedPinBy }: Omit<NewPinWord, "pinStatus">) {
  const time = Date.parse(changedPinDT);
  return { changedPinDT: Number.isNaN(time) ? "" : String(time / 1000), changedPinBy };
}

type PinChange = ReturnType<typeof pinChangeOf>;

const changedElsewhere = () => prefs.PIN_CHANGED_ELSEWHERE.of(currentUserNumber());

const heardOf = () => numberFrom(globalState.updatedPinValues?.changedPinDT);

function setChangedPin(change: PinChange | undefined): void {
  globalState.updatedPinValues = change;
  globalState.isPinChanged = change !== undefined;
}

/** For each word of the server on the account. It counts also after a restart, until a new entry was accepted. */
export function followPin(newPin: NewPinWord | undefined): void {
  if (!newPin) return;
  const change = pinChangeOf(newPin);
  const { pin, changedPinDT } = corvelService.get();
  // The word may be older than the entry by which this phone knows that PIN.
  const known = Math.max(heardOf(), pin ? numberFrom(changedPinDT) : 0);
  if (numberFrom(change.changedPinDT) <= known) return;
  setChangedPin(change);
  const pinLength = pinLengthOf(newPin);
  const saved = [
    changedElsewhere().save({ ...change, pinLength }),
    corvelService.set({ pinLength }),
  ];
  inBackground("Noting a changed PIN", Promise.all(saved));
  // An open empty app has nothing to close, and would tell of the change. Without a PIN, a page asks for it already.
  if (pin && !isEmptyAppOpen()) emitLocalEvent(EListners.pinUpdatedFromVemmo);
}

/**
 * The PIN's last change in the server's record, if this phone goes by that PIN and hasn't noted when it was chosen.
 * Earlier releases noted whole seconds.
 */
export function ownChangeIn(server: AccountRecord): Partial<PinChange> {
  const change = pinChangeOf(server);
  const isNoted =
    Math.floor(numberFrom(change.changedPinDT)) <= numberFrom(corvelService.get().changedPinDT);
  return isNoted || server.newPin || globalState.isPinChanged ? {} : change;
}

/**
 * At a start, ahead of the lock. Whoever has found the phone could otherwise take it off the line, and open it with the
 * old PIN, or with none.
 */
export function recallChangedPin(): void {
  const { changedPinDT, changedPinBy, pinLength } = changedElsewhere().get();
  const { changedPinDT: acceptedDT } = corvelService.get();
  if (numberFrom(changedPinDT) <= numberFrom(acceptedDT)) return;
  setChangedPin({ changedPinDT: textFrom(changedPinDT), changedPinBy: textFrom(changedPinBy) });
  // The new PIN may be longer, and the record not saved since. Earlier releases noted that only there.
  corvelService.merge(pinLength ? { pinLength: numberFrom(pinLength) } : {});
}

/**
 * The account was left. The stored note stays: it is outdated once the record names that change, and counts again if
 * that wasn't saved, or when the account is back.
 */
export const dropChangedPin = (): void => setChangedPin(undefined);

/**
 * The server has accepted a PIN that was typed here, and says when that was chosen. Gives the time as the own record
 * keeps it. Earlier servers don't say.
 */
export function settleChangedPin(changedPinDT = ""): string {
  const accepted =
    pinChangeOf({ changedPinDT, changedPinBy: "" }).changedPinDT || String(heardOf() || "");
  if (heardOf() <= numberFrom(accepted)) dropChangedPin();
  return accepted;
}

/** A new PIN was chosen here since. */
export function forgetChangedPin(): void {
  dropChangedPin();
  changedElsewhere().remove();
}

/**
 * Whether what waits here stays until the new PIN is typed. It may be by somebody who knows only the former one,
 * whatever it is dated: he can set the clock.
 */
export const isHeldForPin = () => Boolean(globalState.isPinChanged);

/** By what they send. */
const held = new Map<string, () => void>();

/** For what `isHeldForPin` has held back. Whoever is signed in by then may be somebody else. */
export function oncePinHolds(what: string, send: () => void): void {
  held.set(what, send);
  // The server may have answered meanwhile.
  sendHeld();
}

function sendHeld(): void {
  if (globalState.isPinChanged) return;
  const steps = [...held.values()];
  held.clear();
  if (currentUserNumber() !== "") for (const send of steps) send();
}
subscribeToLock(sendHeld);
ownRecord.subscribe(sendHeld);

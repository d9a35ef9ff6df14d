/**
 * The account's PIN was changed on another device, perhaps because somebody knows the former one. He may have this
 * phone. The server says so with the next token, and at each greeting until the new PIN was typed here. The lock goes up
 * at once, the server judges what is typed there, and what waits to be sent stays here until then.
 */
import { PINLENGTH } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { numberFrom, textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import type { AccountRecord } from "@/wire/records/account";
import type { NewPinWord } from "@/wire/records/newPin";
import { currentUserNumber } from "./account";
import { isEmptyAppOpen, subscribeToLock } from "./appLock";
import { EListners } from "./channels";
import { recordPorts } from "./corePorts";
import { corvelService, ownRecord } from "./corvel";
import { inBackground, tolerate } from "./debugLog";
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

const storedNote = () => prefs.PIN_CHANGED_ELSEWHERE.of(currentUserNumber());

/** The same in the account's row: the database still takes it on a full phone. */
const noteInRow = (newerPin: string | null) =>
  recordPorts.records.noteNewerPin(currentUserNumber(), newerPin);

function newestNote(): Record<string, unknown> {
  const [stored, inRow] = [storedNote().get(), recordFrom(corvelService.get().newerPin)];
  return numberFrom(inRow.changedPinDT) > numberFrom(stored.changedPinDT) ? inRow : stored;
}

/** In seconds; 0 while the phone knows of no newer PIN. */
const changedElsewhereAt = () => numberFrom(globalState.updatedPinValues?.changedPinDT);

const lastUntold = () => prefs.PIN_CHANGE_UNTOLD.of(currentUserNumber());

/** The newer PIN's change, if the lock is to tell of it. */
export const changeToTell = (): PinChange | undefined =>
  changedElsewhereAt() > lastUntold().get() ? globalState.updatedPinValues : undefined;

/**
 * A decoy was typed. The lock stops telling of the change, as it does after the new PIN: whoever looks on mustn't learn which
 * of the two it was.
 */
export async function stopTellingOfChange(): Promise<void> {
  if (!changeToTell()) return;
  await tolerate("Noting an untold change", lastUntold().save(changedElsewhereAt()));
}

function setChangedPin(change: PinChange | undefined): void {
  globalState.updatedPinValues = change;
  globalState.isPinChanged = change !== undefined;
}

/** Whether this phone's own PIN is as new as that change. Earlier releases noted whole seconds. */
function isNoted({ changedPinDT }: PinChange): boolean {
  const own = numberFrom(corvelService.get().changedPinDT);
  const changedAt = numberFrom(changedPinDT);
  return changedAt <= own || Math.floor(changedAt) === own;
}

/** Call it with whatever the server says of the account's PIN. */
export function followPin(newPin: NewPinWord | undefined): void {
  if (!newPin) return;
  const change = pinChangeOf(newPin);
  const { pin } = corvelService.get();
  // The word may be older than the entry by which this phone knows that PIN.
  if (numberFrom(change.changedPinDT) <= changedElsewhereAt() || (pin && isNoted(change))) return;
  setChangedPin(change);
  const pinLength = pinLengthOf(newPin);
  const note = { ...change, pinLength };
  const saved = [
    noteInRow(JSON.stringify(note)),
    storedNote().save(note),
    corvelService.set({ pinLength }),
  ];
  inBackground("Noting a changed PIN", Promise.all(saved));
  // An open empty app has nothing to close, and would tell of the change. Without a PIN, a page asks for it already.
  if (pin && !isEmptyAppOpen()) emitLocalEvent(EListners.pinUpdatedFromVemmo);
}

/** The PIN's last change in the server's record, if this phone goes by that PIN and hasn't noted when it was chosen. */
export function ownChangeIn(server: AccountRecord): Partial<PinChange> {
  const change = pinChangeOf(server);
  return isNoted(change) || server.newPin || globalState.isPinChanged ? {} : change;
}

/**
 * At a start, ahead of the lock. Without a line, a finder could otherwise open the phone with the old PIN, or with none.
 */
export function recallChangedPin(): void {
  const { changedPinDT, changedPinBy, pinLength } = newestNote();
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
 * keeps it. `heardBefore` is what the phone had heard of a newer PIN when it asked: the verdict may be older than what
 * it has heard since.
 */
export function settleChangedPin(changedPinDT = "", heardBefore?: PinChange): string {
  const accepted = pinChangeOf({ changedPinDT, changedPinBy: "" }).changedPinDT;
  if (changedElsewhereAt() <= numberFrom(accepted)) dropChangedPin();
  // A server that was restored from its backup goes by an earlier PIN again.
  else if (globalState.updatedPinValues === heardBefore) forgetChangedPin();
  return accepted;
}

/** What the phone has heard of another PIN no longer holds. */
export function forgetChangedPin(): void {
  dropChangedPin();
  storedNote().remove();
  corvelService.merge({ newerPin: null });
  inBackground("Forgetting a changed PIN", noteInRow(null));
}

/**
 * Whether what waits to be sent stays here until the account's PIN is typed. Somebody who knows only the former one, or
 * has chosen one by a proof, may have written it, whatever its date says: he can set the clock.
 */
export const isHeldForPin = () =>
  Boolean(globalState.isPinChanged || corvelService.get().isPinUnconfirmed);

/** For a change at the server that had to wait its turn, since somebody made it in the chats that were open then. */
export function assertPinHolds(): void {
  if (isHeldForPin()) throw new ExpectedError("The PIN was changed on another device");
}

const held = new Map<string, () => void>();

/** Sends what `isHeldForPin` has held back. Another account may be signed in by then. */
export function oncePinHolds(what: string, send: () => void): void {
  held.set(what, send);
  // The server may have answered meanwhile.
  sendHeld();
}

function sendHeld(): void {
  if (isHeldForPin()) return;
  const steps = [...held.values()];
  held.clear();
  if (currentUserNumber() !== "") for (const send of steps) send();
}
subscribeToLock(sendHeld);
ownRecord.subscribe(sendHeld);

import { currentUserNumber } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { isPinInQuestion } from "@/core/heldForPin";
import { prefs } from "@/core/prefs";
import { createHash, passwordDigest } from "@/wire/digest";
import { PINLENGTH } from "@/wire/enums";
import { numberFrom, textFrom } from "@/wire/fields";
import type { AccountRecord } from "@/wire/records/account";

export function reversed(pin: string): string {
  return [...pin].reverse().join("");
}

/** The empty text when this device doesn't know the digits. */
export function ownPin(): string {
  return corvelService.get().digitPin?.join("") ?? "";
}

/** The PIN's length, in the form that the server wants. */
export const pinStatusOf = (pin: string) => (pin.length === 6 ? PINLENGTH.SIX : PINLENGTH.FOUR);

export const pinLengthOf = ({ pinStatus }: Pick<AccountRecord, "pinStatus">) =>
  pinStatus === PINLENGTH.SIX ? 6 : 4;

/** The PIN's last change, as the own record keeps it: its time in seconds is empty for never. */
export function pinChangeOf({ changedPinDT, changedPinBy }: AccountRecord) {
  const time = Date.parse(changedPinDT);
  const seconds = Number.isNaN(time) ? "" : String(Math.floor(time / 1000));
  return { changedPinDT: seconds, changedPinBy };
}

type PinChange = ReturnType<typeof pinChangeOf>;

/** The PIN's last change as the server has it, if this phone doesn't know of that change. */
export function newsOfPin(server: AccountRecord): PinChange | undefined {
  const change = pinChangeOf(server);
  const { changedPinDT } = corvelService.get();
  return numberFrom(change.changedPinDT) > numberFrom(changedPinDT) ? change : undefined;
}

const changedElsewhere = () => prefs.PIN_CHANGED_ELSEWHERE.of(currentUserNumber());

/** While a PIN that was changed elsewhere is known of, the server judges each entry. */
function setChangedPin(change: PinChange | undefined): void {
  globalState.updatedPinValues = change;
  globalState.isPinChanged = change !== undefined;
}

/** From now on, and also after a restart, until the server has accepted an entry. */
export async function noteChangedPin(change: PinChange): Promise<void> {
  setChangedPin(change);
  await tolerate("Noting a changed PIN", changedElsewhere().save(change));
}

/**
 * At a start, ahead of the lock. Whoever has found the phone could otherwise take it off the line, and open it with the
 * old PIN, or with none.
 */
export function recallChangedPin(): void {
  const { changedPinDT, changedPinBy } = changedElsewhere().get();
  const { changedPinDT: acceptedDT } = corvelService.get();
  if (numberFrom(changedPinDT) <= numberFrom(acceptedDT)) return;
  setChangedPin({ changedPinDT: textFrom(changedPinDT), changedPinBy: textFrom(changedPinBy) });
  // The new PIN may be longer.
  corvelService.merge({});
}

/**
 * The changed PIN was accepted, or its account left. The stored note stays: it is outdated once the record names that
 * change, and counts again if that wasn't saved, or when the account is back.
 */
export const dropChangedPin = (): void => setChangedPin(undefined);

/** A new PIN was chosen here since. */
export function forgetChangedPin(): void {
  dropChangedPin();
  changedElsewhere().remove();
}

/** The fields of the account's record that must change together when its PIN does. */
export async function pinFields(digits: readonly string[]) {
  return {
    pin: await createHash(digits.join("")),
    digitPin: [...digits],
    pinLength: digits.length,
  };
}

/**
 * The server may know a PIN that this phone doesn't: one from another device, or its owner's own beside one that
 * somebody has chosen here by a proof.
 */
export const isForServerToJudge = () =>
  Boolean(globalState.isPinChanged || corvelService.get().isPinUnconfirmed) || isPinInQuestion();

export async function checkPassword(password: string): Promise<boolean> {
  const { userNumber, password: digest } = corvelService.get();
  return Boolean(userNumber) && (await passwordDigest(userNumber ?? "", password)) === digest;
}

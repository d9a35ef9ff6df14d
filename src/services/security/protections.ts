/**
 * The protections that hold on this phone from the moment they are chosen, also without a
 * connection. What the server hasn't been told yet is sent again, unless another device has chosen since.
 */
import { apiService } from "@/api";
import { isWrongSecret } from "@/api/errors";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { createKeyedQueue } from "@/core/async/serial";
import { isHeldForPin, oncePinHolds } from "@/core/changedPin";
import { type Corvel, corvelService } from "@/core/corvel";
import { inBackground, logFailure, tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { isSocketConnected, socketState } from "@/core/state/socket";
import { getAccurateTime, getUniqueMessageTime } from "@/core/time/clock";
import type { ScreenshotSetting } from "@/messaging/control/locks/unsentSettings";
import { createRetries } from "@/messaging/retries";
import { emitStealthWipeOutSync, emitTotalWipeOutSync } from "@/messaging/telling/ownDevices";
import { InitSocket, SocketDownError } from "@/transport";
import { numberFrom, textFrom } from "@/wire/fields";
import { isOn } from "@/wire/json";
import type { AccountRecord } from "@/wire/records/account";
import { type SettingWith, settingsWith } from "@/wire/settingViews";
import { sendBlockUponList, sendScreenshotPolicy, tellAllChats } from "./screenshotServer";

export type Protection = SettingWith<"protection">;

/** A switch is sent as it was noted. The other devices hear of it after the server, which they ask. */
const SWITCHES: Record<Protection, (value: unknown) => Promise<void>> = {
  async isReversePinEnabled(value) {
    await apiService.reversePinToggle({ Reversepin: isOn(value) });
    await emitTotalWipeOutSync(isOn(value));
  },
  async stealthWipeout(value) {
    await apiService.updateUser({ stealthWipeout: isOn(value) });
    await emitStealthWipeOutSync(isOn(value));
  },
};
/** For these settings only the time of the change is noted, and the stored values are sent. */
const SCREENSHOT_SENDERS: Record<ScreenshotSetting | "chatLocks", () => Promise<unknown>> = {
  screenshotPolicy: sendScreenshotPolicy,
  blockUponScreenshot: sendBlockUponList,
  chatLocks: tellAllChats,
};

const inTurn = createKeyedQueue();
/** The next connection may be days away, and until then neither friends nor other devices would know. */
const retries = createRetries("Sending a protection again");

/** What the server's copy of the account doesn't know yet. */
export function unsentProtections(account: string): Corvel {
  const held = prefs.UNSENT_PROTECTIONS.of(account).get();
  const unsent = settingsWith("protection").filter((name) => name in held);
  return Object.fromEntries(unsent.map((name) => [name, isOn(held[name])]));
}

/** If another device has chosen since this one lost the account or its line, that choice holds. */
export async function forgetOutdatedProtections(server: AccountRecord): Promise<void> {
  const { userNumber, protectionsSetAt = {} } = server;
  const chosenAt = prefs.PROTECTIONS_CHOSEN_AT.of(userNumber).get();
  const unsent = prefs.UNSENT_PROTECTIONS.of(userNumber);
  const isCurrent = (name: string) => numberFrom(chosenAt[name]) >= (protectionsSetAt[name] ?? 0);
  const held = Object.entries(unsent.get());
  const current = held.filter(([name]) => isCurrent(name));
  if (current.length === held.length) return;
  await unsent.save(Object.fromEntries(current));
  if (userNumber !== currentUserNumber()) return;
  const atServer = settingsWith("protection").map((name) => [name, server[name]]);
  await corvelService.set({ ...Object.fromEntries(atServer), ...unsentProtections(userNumber) });
}

/**
 * Switched off without a line, for a PIN that had been changed on another device: by somebody from whom it was to
 * protect the owner.
 */
async function restoreProtection(account: string, name: string): Promise<void> {
  const { [name]: _, ...others } = prefs.UNSENT_PROTECTIONS.of(account).get();
  await prefs.UNSENT_PROTECTIONS.of(account).save(others);
  if (account === currentUserNumber()) await corvelService.set({ [name]: true });
}

/** Which PIN the phone goes by, named by the time of its last change. */
const pinInForce = () => textFrom(corvelService.get().changedPinDT);

/** How a switch is noted until the server has it: as on, or with the PIN that was needed to turn it off. */
const noteOf = (isEnabled: boolean): true | string => isEnabled || pinInForce();

/** Whether the switch was turned off with a PIN that has been changed since. */
const isOffForFormerPin = (noted: unknown) => typeof noted === "string" && noted !== pinInForce();

interface Unsent {
  account: string;
  name: string;
  noted: unknown;
  send(noted: unknown): Promise<unknown>;
}

/** Gives false where the protection is on again in place of that. */
async function sendSwitch({ account, name, noted, send }: Unsent): Promise<boolean> {
  async function restore(): Promise<false> {
    await tolerate("Restoring a protection", restoreProtection(account, name));
    return false;
  }
  // The owner has typed his new PIN since, and the server would take the switch for his.
  if (isOffForFormerPin(noted)) return restore();
  try {
    await send(noted);
    return true;
  } catch (error) {
    if (isOn(noted) || !isWrongSecret(error)) throw error;
    logFailure("Sending a protection", error);
    return restore();
  }
}

/** Gives false where it waits for the PIN. */
async function sendScreenshotSetting({ account, name, noted, send }: Unsent): Promise<boolean> {
  // Whether the PIN was changed is known once the server has greeted this phone.
  if (!isSocketConnected()) throw new SocketDownError();
  await InitSocket();
  if (isHeldForPin()) {
    oncePinHolds("screenshot settings", () =>
      inBackground("Sending a protection again", sendUnsentProtections()),
    );
    return false;
  }
  await send(noted);
  const sent = prefs.SCREENSHOT_SETTINGS_SENT.of(account);
  sent.set({ ...sent.get(), [name]: getAccurateTime() });
  return true;
}

/** One that is refused doesn't hold up the others. */
async function sendUnsent(account: string): Promise<void> {
  const unsent = prefs.UNSENT_PROTECTIONS.of(account);
  for (const [name, send] of Object.entries({ ...SWITCHES, ...SCREENSHOT_SENDERS })) {
    const noted = unsent.get()[name];
    if (noted === undefined || account !== currentUserNumber()) continue;
    const mayArrive = isSocketConnected();
    try {
      const sendOne = name in SWITCHES ? sendSwitch : sendScreenshotSetting;
      if (!(await sendOne({ account, name, noted, send }))) continue;
      const { [name]: latest, ...others } = unsent.get();
      if (latest === noted) await unsent.save(others);
      retries.reset(account);
    } catch (error) {
      logFailure("Sending a protection", error);
      retries.schedule(account, account, sendLateProtections);
    }
    // By the server's clock, what it may just have taken is later than what was chosen here meanwhile.
    if (mayArrive && name in SWITCHES && name in unsent.get()) {
      await tolerate("Dating a protection", noteChosen(name, account));
    }
  }
}

export function sendUnsentProtections(): Promise<void> {
  const account = currentUserNumber();
  return inTurn(account, () => sendUnsent(account));
}

/** For what had to wait, of which another device may have made a later choice. */
async function sendLateProtections(): Promise<void> {
  const account = currentUserNumber();
  try {
    const { data: server } = await apiService.getUserDetail();
    await forgetOutdatedProtections(server);
  } catch (error) {
    logFailure("Asking for later choices", error);
    return retries.schedule(account, account, sendLateProtections);
  }
  await sendUnsentProtections();
}

async function note(account: string, change: Record<string, unknown>): Promise<void> {
  const unsent = prefs.UNSENT_PROTECTIONS.of(account);
  await unsent.save({ ...unsent.get(), ...change });
}

/**
 * Call it before the setting is stored, since a kill may follow, and again afterwards, since the
 * old value may just have been sent.
 */
export function noteUnsent(name: ScreenshotSetting, account: string): Promise<void> {
  return note(account, { [name]: getUniqueMessageTime() });
}

/** For a setting of which another device may have told the server an earlier choice since. */
export async function repeatScreenshotSetting(
  name: ScreenshotSetting,
  account: string,
): Promise<void> {
  const time = getUniqueMessageTime();
  await note(account, { [name]: time, chatLocks: time });
  inBackground("Sending a screenshot setting again", sendUnsentProtections());
}

async function noteChosen(name: string, account: string): Promise<void> {
  const chosenAt = prefs.PROTECTIONS_CHOSEN_AT.of(account);
  await chosenAt.save({ ...chosenAt.get(), [name]: getAccurateTime() });
}

/** Resolves once the protection holds here. */
export async function setProtection(name: Protection, isEnabled: boolean): Promise<void> {
  const account = requireCurrentUser();
  const before = isOn(corvelService.get()[name]);
  await noteChosen(name, account);
  try {
    await note(account, { [name]: noteOf(isEnabled) });
    // After a switch of accounts, the record is another account's. This account gets the setting
    // from the note when it is back.
    if (account === currentUserNumber()) await corvelService.set({ [name]: isEnabled });
  } catch (error) {
    // A person who is told that the change wasn't saved mustn't find it in force after the next connection.
    await tolerate("Taking a protection back", note(account, { [name]: before }));
    if (account === currentUserNumber()) {
      await tolerate("Taking a protection back", corvelService.set({ [name]: before }));
    }
    throw error;
  }
  inBackground("Sending a protection", sendUnsentProtections());
}

/** Once, before the first connection. */
export function listenForUnsentProtections(): void {
  socketState.subscribe(() => {
    const account = currentUserNumber();
    if (!account || !isSocketConnected()) return;
    if (Object.keys(prefs.UNSENT_PROTECTIONS.of(account).get()).length === 0) return;
    inBackground("Sending a protection again", sendLateProtections());
  });
}

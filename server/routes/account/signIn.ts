import { z } from "zod";
import * as field from "../../http/fields";
import { optional } from "../../http/fields";
import { type Reason, refuse } from "../../refusal";
import type { Guesser } from "../../security/attempts";
import { claimHandle, handleOf } from "../../security/deviceHandle";
import type { Claimant } from "../../security/lookups";
import {
  admitCandidate,
  forgetDevice,
  hasReturnedSince,
  startSession,
  unlinkDevice,
} from "../../security/sessions";
import type { Waits } from "../../security/waits";
import { type Device, type DeviceRef, holdsAccount } from "../../store/devices";
import { newPinFor, passwordOwedRecord, signedInRecord } from "../../views/account";
import type { Workplace } from "../family";
import { lastBackup, needsNewPinThere, needsWords } from "./lastBackup";

const fromDevice = z.object({ DeviceModel: optional(field.text()) });
const byPin = fromDevice.extend({ userNumber: field.userNumber, pin: field.digest });
const firstEntry = byPin.extend({
  clearData: optional(field.flag),
  /** The public half of the account's keys as the device has them; empty without any. Older apps don't say. */
  heldKey: field.text(4096).optional(),
});

export function signInRoutes(workplace: Workplace): void {
  const { main, store, guard, lookups } = workplace;

  function claimOf(
    number: string,
    claimant: Claimant & { waits: Waits },
    ifNeverOpened?: Reason,
  ): Guesser {
    const { address, udid, waits } = claimant;
    const { state } = lookups.byNumber(claimant, number, ifNeverOpened);
    if (state === "blocked") refuse("user_blocked");
    claimHandle(store, { account: number, udid });
    return { account: number, udid, address, waits };
  }

  /** It holds the account, or has shown the PIN to take it over. One that has lost it may be anybody's by now. */
  function hasPlace(claim: DeviceRef): boolean {
    const own = store.devices.find(claim);
    return own !== null && own.role !== "replaced";
  }

  /** Older apps don't say which key they have. One that has signed out may have lost the account's. */
  function hasLostKey(own: Device, heldKey: string | undefined): boolean {
    return heldKey === undefined
      ? own.role === "linked" && !own.signedIn
      : heldKey !== store.accounts.get(own.account).publicKey;
  }

  /**
   * A device that is signed in, and loses the account or, if it is linked, all its chats once this one is let in. New keys
   * cost the linked ones theirs even at the account's own phone. Whoever has turned back half way in is asked again.
   */
  function loserTo(claim: DeviceRef, heldKey: string | undefined): Device | undefined {
    const own = store.devices.find(claim);
    if (own && holdsAccount(own) && !hasLostKey(own, heldKey)) return undefined;
    const holders = store.devices.holding(claim.account);
    const losers = holders.filter(({ udid, signedIn }) => signedIn && udid !== claim.udid);
    return losers.find(({ role }) => role === "primary") ?? losers[0];
  }

  /** Asks for the PIN, with which a device takes the account over. */
  function deviceChange(claim: DeviceRef, loser = store.devices.primaryOf(claim.account)) {
    return {
      loginStatus: "device_change",
      data: loser?.details.deviceName || loser?.details.deviceModel || "",
      deviceID: loser ? handleOf(loser.udid) : "",
      deviceToken: "",
      isLinked: loser?.role === "linked",
      needsNewPin: loser ? needsNewPinThere(workplace, claim, loser) : false,
    };
  }

  function admit(claim: DeviceRef, deviceModel: string | undefined): void {
    if (!holdsAccount(store.devices.find(claim))) admitCandidate(workplace, claim);
    store.devices.describe(claim, { deviceModel });
  }

  function askForSecondStep(claim: DeviceRef): void {
    const { account } = claim;
    const { twoStepEmail } = store.accounts.get(account).profile;
    store.devices.setSecondStepPending(claim, twoStepEmail !== "");
    store.devices.defer(claim, { isCodeForPin: false });
    workplace.events.emit("standingsChanged", { account });
  }

  /** This is where a candidate takes the account over, unless he owes a mailed code. */
  async function begin(claim: DeviceRef, former?: string): Promise<string> {
    const owesCode = store.accounts.get(claim.account).profile.twoStepEmail !== "";
    const isMoving = store.devices.find(claim)?.role === "candidate" && !owesCode;
    if (isMoving) await lastBackup(workplace, claim);
    // Its last phone had no time for that.
    if (isMoving && workplace.underWay.stopping.aborted) refuse("server_busy");
    // A new PIN or password has sent the candidate away by now, and `startSession` refuses him.
    if (!store.accounts.findOpen(claim.account)) refuse("user_not_found");
    return startSession(workplace, claim, former);
  }

  async function enter(claim: DeviceRef) {
    const token = await begin(claim);
    return signedInRecord(workplace, claim, token);
  }

  /** Where the account has a password of its own, the PIN alone wins no token and evicts nobody. */
  function enterByPin(claim: DeviceRef, deviceModel: string | undefined) {
    admit(claim, deviceModel);
    askForSecondStep(claim);
    const { isPsdChange } = store.accounts.get(claim.account).profile;
    return isPsdChange ? passwordOwedRecord(store, claim) : enter(claim);
  }

  /** Nobody wins an account by its password alone, which each device that once had it has stored. */
  async function enterByPassword(claim: DeviceRef, deviceModel: string | undefined) {
    if (!hasPlace(claim)) return deviceChange(claim);
    admit(claim, deviceModel);
    return { data: await enter(claim) };
  }

  main.device("POST users/login", firstEntry, async (input, caller) => {
    const claim = claimOf(input.userNumber, caller);
    await guard.typed.pin(claim, input.pin);
    // He has chosen to erase what is there, and is asked once more unless all of it is stored. Nothing moves yet.
    if (input.clearData) {
      const isStored = await lastBackup(workplace, claim, { toErase: true });
      const isShut = needsWords(workplace, claim);
      return { ...deviceChange(claim), isAllStored: isStored && !isShut, needsWords: isShut };
    }
    const own = store.devices.find(claim);
    // Nobody would take new keys from a linked device.
    if (own?.role === "linked" && hasLostKey(own, input.heldKey)) unlinkDevice(workplace, claim);
    const loser = loserTo(claim, input.heldKey);
    if (!loser) return { data: await enterByPin(claim, input.DeviceModel) };
    // Begun while the person is still asked.
    void lastBackup(workplace, claim, { isUndecided: true });
    return deviceChange(claim, loser);
  });

  main.device(
    "POST users/confirmlogin",
    byPin,
    async (input, caller) => {
      const claim = claimOf(input.userNumber, caller);
      await guard.typed.pin(claim, input.pin);
      return enterByPin(claim, input.DeviceModel);
    },
    { refusesInWords: true },
  );

  main.device(
    "POST users/confirmation",
    fromDevice.extend({ UserNumber: field.userNumber, Password: field.digest }),
    async (input, caller) => {
      const claim = claimOf(input.UserNumber, caller);
      await guard.typed.password(claim, input.Password);
      return enterByPassword(claim, input.DeviceModel);
    },
  );

  // A quick login: nobody has typed anything yet.
  main.device(
    "POST users/switch",
    fromDevice.extend({ userNumber: field.userNumber, password: field.digest }),
    async (input, caller) => {
      const claim = claimOf(input.userNumber, caller);
      await guard.stored.password(claim, input.password);
      return enterByPassword(claim, input.DeviceModel);
    },
  );

  // This route is judged by its body alone: phones call it exactly when their token is no good.
  main.open(
    "POST transporter/ntksync",
    z.object({
      userNumber: field.userNumber,
      password: field.digest,
      pin: optional(field.digest),
      deviceUdid: field.ownId,
      servedAt: optional(z.number()),
    }),
    async (
      { userNumber, password, pin, deviceUdid: udid, servedAt },
      { address, token, waits },
    ) => {
      if (store.devices.isBlocked(udid)) refuse("device_blocked");
      // We may have started without our data, or on an earlier copy of it. Told that they are unknown, linked devices
      // erase theirs. One that was unlinked stays known until it has heard of that.
      const claim = claimOf(
        userNumber,
        { address, udid, waits, isVouchedFor: false },
        "invalid-creds",
      );
      if (!store.devices.find(claim)) refuse("invalid-creds");
      await guard.stored.password({ ...claim, token, namesDevice: true }, password);
      if (hasReturnedSince(store, claim, servedAt)) {
        forgetDevice(workplace, claim);
        refuse("invalid-creds");
      }
      // This phone has changed the PIN itself since it sent this, which was late on its way.
      const isChanger = store.tokens.find(token)?.state === "untilRenewal";
      const data = await begin(claim, token);
      if (pin && !isChanger) await guard.notePinOf(claim, pin);
      // A change of PIN ends every token, so a phone hears of it here before it can do anything else.
      return { status: "ok", data, newPin: newPinFor(store, claim) };
    },
    { refusesInWords: true, bare: true },
  );
}

import { apiService } from "@/api";
import { signInDeviceFields } from "@/api/deviceFields";
import type { SignInOutcome, SignInRequest } from "@/api/endpoints/entry";
import { refusalCode } from "@/api/errors";
import { refusalText } from "@/api/refusalText";
import { watchLeaving } from "@/core/async/lateReplies";
import { tolerate } from "@/core/debugLog";
import { isInCall } from "@/core/state/calls";
import { type TextKey, translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import type { Typed } from "@/core/typed";
import type { GuessedSecret } from "@/db/accounts/lockouts";
import { resetFriendsSyncStateForUser } from "@/messaging/friends/lists";
import { countGuess, lockoutOf, warnOfWrongPin } from "@/services/security/guesses";
import { type WrongAttemptInfo, wrongAttemptInfo } from "@/services/security/lockouts";
import { createHash, passwordDigest } from "@/wire/digest";
import type { Refusal, SignedInRecord } from "@/wire/records/account";
import { endAccountSwitch } from "../../switch/endAccountSwitch";
import { completeSignIn } from "./completeSignIn";
import {
  type DeviceMove,
  forgetMove,
  hasLapsed,
  type OtherDevice,
  rememberMove,
} from "./deviceMove";
import { heldKey } from "./keyCheck";
import { serverLockoutText, showIfBlocked, signInFailureText } from "./refusals";

/** The wrong attempt that starts the first lockout, and says so at once. */
const FIRST_LOCKOUT_AT = 4;

export type Outcome =
  /** The account's first screen, or the page for a block, has been opened. */
  | { kind: "signedIn" | "blocked" }
  | { kind: "passwordOwed" }
  | { kind: "deviceChange"; other: OtherDevice }
  | { kind: "refused"; text: string; warning?: WrongAttemptInfo }
  /** This device takes no further attempt for a while. */
  | { kind: "lockedOut"; text: string }
  /** Nothing was decided, and the same step may be tried again. */
  | { kind: "failed"; text: string };

interface Door {
  secret: GuessedSecret;
  /** The alert for each refusal that counts as a wrong attempt. */
  wrong: Record<string, TextKey>;
  otherwise: TextKey;
}

const PIN_DOOR: Door = {
  secret: "pin",
  wrong: {
    user_not_found: "INVALID_LOGIN_TEXT_PIN",
    "invalid-creds": "INVALID_LOGIN_TEXT_PIN",
    "keypass-required": "ALERT19",
  },
  otherwise: "INVALID_LOGIN_TEXT_PIN",
};

const PASSWORD_DOOR: Door = {
  secret: "password",
  wrong: { user_not_found: "INVALID_LOGIN_TEXT", "invalid-creds": "INVALID_LOGIN_TEXT" },
  otherwise: "INVALID_LOGIN_TEXT",
};

/** The outcome for an account that this device has locked out; nothing while it hasn't. */
export async function checkLoginLock(userNumber: string) {
  const text = await lockoutOf(userNumber);
  if (!text) return undefined;
  endAccountSwitch();
  return { kind: "lockedOut", text } as const;
}

async function countWrongAttempt(
  userNumber: string,
  secret: GuessedSecret,
  alert: TextKey,
): Promise<Outcome> {
  const { wrongCount } = await countGuess(userNumber, secret);
  // Where the account opens without this page, its PIN has as many tries less.
  if (secret === "pin") await warnOfWrongPin(userNumber);
  const lockedOut = wrongCount === FIRST_LOCKOUT_AT && (await checkLoginLock(userNumber));
  const warning = wrongAttemptInfo(wrongCount - 1);
  return lockedOut || { kind: "refused", text: translateText(alert), warning };
}

function deviceChange(answer: SignInOutcome & { loginStatus: "device_change" }): Outcome {
  const { data: deviceName, deviceID: deviceUdid, isLinked, needsNewPin } = answer;
  return { kind: "deviceChange", other: { deviceName, deviceUdid, isLinked, needsNewPin } };
}

function failed(error: unknown): Outcome {
  return { kind: "failed", text: signInFailureText(error) };
}

/** One person's way into one account: PIN, perhaps a device change, perhaps a password. No step rejects. */
export class SignIn {
  readonly #userNumber: string;
  #pin?: Typed;
  /** Whether the person has left the app since typing the PIN. Whoever types the password then may not know that. */
  #hasLeft = () => false;
  #move?: DeviceMove;
  #isAllStored = false;
  /** Once `isAllStored` has been asked: whether the PIN opens the backup no more, and only the twelve words do. */
  needsWords = false;

  constructor(userNumber: string) {
    this.#userNumber = userNumber;
  }

  onLoginPin(pin: Typed): Promise<Outcome> {
    this.#pin = pin;
    this.#hasLeft = watchLeaving();
    return this.#unlessHeld(async () => {
      const request = await this.#loginRequest();
      const reply = await apiService.loginUser(request);
      if (reply.status === "error") return this.#refused(reply.data, PIN_DOOR);
      if (reply.data.loginStatus === "device_change") return deviceChange(reply.data);
      return this.#pinAccepted(reply.data.data, request);
    });
  }

  onPasswordVerify(password: Typed): Promise<Outcome> {
    return this.#unlessHeld(async () => {
      if (!password) return { kind: "refused", text: translateText("PASSWORD_REQUIRED") };
      // The page was open for long. Whoever wants the other device erased is asked again, or it would stay as it is.
      if (this.#move && hasLapsed(this.#move)) return { kind: "deviceChange", other: this.#move };
      const UserNumber = this.#userNumber;
      const Password = await passwordDigest(UserNumber, password);
      const reply = await apiService.passwordConfirmation({
        UserNumber,
        Password,
        ...signInDeviceFields(),
      });
      if (reply.status === "error") return this.#refused(reply.data, PASSWORD_DOOR);
      if (reply.data.loginStatus === "device_change") return deviceChange(reply.data);
      return this.#complete(reply.data.data, Password, password);
    });
  }

  /**
   * Whether the backup has all that is on the other device, which stores the rest first. False unless that is known.
   * It is asked ahead of the move: a backup can take no more of it afterwards.
   */
  async isAllStored(): Promise<boolean> {
    const asked = this.#loginRequest().then(apiService.loginUserToErase);
    const reply = await tolerate("Asking whether all is stored", asked, null);
    const answer = reply?.status === "ok" ? reply.data : undefined;
    const isTold = answer?.loginStatus === "device_change";
    this.#isAllStored = isTold && answer.isAllStored === true;
    this.needsWords = isTold && answer.needsWords === true;
    return this.#isAllStored;
  }

  /** Takes the account over from the other device, with the PIN that was entered last. */
  confirmDeviceChange(move: DeviceMove): Promise<Outcome> {
    return this.#unlessHeld(async () => {
      // Noted first: the server may act on a request whose answer never arrives.
      this.#move = { ...move, storedAt: this.#isAllStored ? getAccurateTime() : undefined };
      rememberMove(this.#userNumber, this.#move);
      resetFriendsSyncStateForUser(this.#userNumber);
      const request = await this.#loginRequest();
      const reply = await apiService.confirmLoginUser(request);
      if (reply.status === "ok") return this.#pinAccepted(reply.data, request);
      this.#move = undefined;
      forgetMove(this.#userNumber);
      return { kind: "refused", text: refusalText(reply.data) };
    });
  }

  /** Nothing is tried during a call either: whoever is signed in would be signed out, and cut off. */
  async #unlessHeld(step: () => Promise<Outcome>): Promise<Outcome> {
    if (isInCall()) return { kind: "refused", text: translateText("CANNOT_SWITCH_ACCOUNT") };
    return checkLoginLock(this.#userNumber)
      .then((lockedOut) => lockedOut ?? step())
      .catch(failed);
  }

  #typedPin(): Typed {
    if (!this.#pin) throw new Error("No PIN was entered");
    return this.#pin;
  }

  async #loginRequest(): Promise<SignInRequest> {
    const pin = this.#typedPin();
    return {
      userNumber: this.#userNumber,
      password: await passwordDigest(this.#userNumber, pin),
      ...signInDeviceFields(),
      IsConfirm: false,
      pin: await createHash(pin),
      heldKey: await heldKey(this.#userNumber),
    };
  }

  /** The wrong attempts stay on record meanwhile: a right PIN buys no further password guesses. */
  async #pinAccepted(record: SignedInRecord, { password }: SignInRequest): Promise<Outcome> {
    return record.isPsdChange ? { kind: "passwordOwed" } : this.#complete(record, password);
  }

  async #complete(record: SignedInRecord, password: string, ownPassword?: Typed): Promise<Outcome> {
    // The PIN was changed on another device while the password was being typed here.
    if (record.newPin) {
      return { kind: "refused", text: translateText("INVALID_LOGIN_TEXT_PIN") };
    }
    const pin = this.#typedPin();
    const hasLeft = this.#hasLeft;
    await completeSignIn({ record, password, pin, ownPassword, move: this.#move, hasLeft });
    return { kind: "signedIn" };
  }

  async #refused(refusal: Refusal, door: Door): Promise<Outcome> {
    const lockout = serverLockoutText(refusal);
    if (lockout) return { kind: "refused", text: lockout };
    if (showIfBlocked(refusal, this.#userNumber)) return { kind: "blocked" };
    const alert = door.wrong[refusalCode(refusal) ?? ""];
    if (alert) return countWrongAttempt(this.#userNumber, door.secret, alert);
    return { kind: "refused", text: translateText(door.otherwise) };
  }
}

/** The mailed codes of two-step verification, as the server judges them. */

import { apiService } from "@/api";
import { refusalCode } from "@/api/errors";
import { failureText, refusalText } from "@/api/refusalText";
import { currentUserNumber } from "@/core/account";
import { isConcealing, isPinOwed } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { inBackground, logFailure, tolerate } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { prefs } from "@/core/prefs";
import { syncLoadingState } from "@/core/store";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { openChatsUsed } from "@/services/erasing/deadline";
import { isServersPin } from "@/services/security/secretChange";
import { changeAndTellFriends } from "@/services/session/announce";
import { connectLoginSocket } from "@/services/session/connect";
import { changeOwnSettings, followServer } from "@/services/session/serverCopy";
import { signoutProcess } from "@/services/session/signOut";
import { createHash } from "@/wire/digest";
import type { ApiReply } from "@/wire/records/account";
import { finishLogin, resolveSyncRoute, stopsForRestore } from "../login/flow/finishLogin";

/** The server takes a code for ten minutes. */
const CODE_STANDS_MS = 7 * 60_000;

export type Answer =
  | { kind: "ok" }
  /** What was sent is wrong or has run out. */
  | { kind: "refused"; text: string; isExpired: boolean }
  /** Nothing was decided, and the same may be sent again. */
  | { kind: "failed"; text: string };

async function ask(what: string, send: () => Promise<ApiReply>): Promise<Answer> {
  try {
    const reply = await send();
    if (reply.status === "ok") return { kind: "ok" };
    const isExpired = refusalCode(reply.data) === "expired";
    return { kind: "refused", text: refusalText(reply.data), isExpired };
  } catch (error) {
    logFailure(what, error);
    return { kind: "failed", text: failureText(error) };
  }
}

/** A code serves once: sent again after a lost answer, it has expired, though it was accepted. */
const mayHaveServed = (answer: Answer) =>
  answer.kind === "failed" || (answer.kind === "refused" && answer.isExpired);

const codeMailedAt = () => prefs.SIGN_IN_CODE_MAILED_AT.of(currentUserNumber());

export async function mailSignInCode(): Promise<Answer> {
  const mailedAt = codeMailedAt();
  const answer = await ask("Asking for a sign-in code", apiService.sendCodeToEmailFromLoginV2);
  if (answer.kind === "ok") await mailedAt.save(getAccurateTime());
  return answer;
}

/**
 * For a page that opens. Many a phone closes the app while its owner looks into his mailbox, and another code would
 * void the one that he finds there.
 */
export const mailFirstSignInCode = async (): Promise<Answer> =>
  getAccurateTime() - codeMailedAt().get() < CODE_STANDS_MS ? { kind: "ok" } : mailSignInCode();

export const mailSetUpCode = (email: string) =>
  ask("Mailing a code", () => apiService.sendCodeToEmailV2({ email }));

/** The code confirms a PIN that was chosen here by a proof, unless its owner has voided that elsewhere. */
async function isPinVoid(): Promise<boolean> {
  const { isPinUnconfirmed, pin } = corvelService.get();
  if (!isPinUnconfirmed) return false;
  return !(await tolerate("Asking which PIN holds", isServersPin(pin ?? ""), false));
}

/** A decoy PIN of another length has ended with the PIN that the code confirms. */
async function noteLostDecoyPin(): Promise<void> {
  const isSameAccount = watchAccount();
  if (!corvelService.get().isDecoyPinEnabled) return;
  await followServer();
  if (!isSameAccount() || corvelService.get().isDecoyPinEnabled) return;
  prefs.DECOY_PIN_DISABLED_POPUP.of(currentUserNumber()).set(true);
}

/** Until now the server has withheld the chats, and dropped what the sign-in told friends. */
async function enterAccount(): Promise<void> {
  const userNumber = currentUserNumber();
  const hasNewPin = corvelService.get().isPinUnconfirmed;
  const isPinUnconfirmed = await isPinVoid();
  if (currentUserNumber() !== userNumber) return;
  const passed = {
    isEnabledTwoFactor: true,
    isPhoneVerified: true,
    is2FAVerified: true,
    isPinUnconfirmed,
  };
  const save = () => tolerate("Saving the second step", corvelService.set(passed));
  await changeAndTellFriends(save, "loginQuon");
  codeMailedAt().remove();
  if (hasNewPin) await tolerate("Asking for the decoy PIN", noteLostDecoyPin());
  if (isPinOwed()) emitLocalEvent(EListners.openSecurityPin);
  openChatsUsed();
  if (await stopsForRestore("login")) return;
  inBackground("Catching up on the sign-in", connectLoginSocket({ userNumber }));
  await finishLogin(userNumber, resolveSyncRoute(true));
}

/** Whoever still owes the code is told of no contacts, not even of one. */
async function hasPassed(): Promise<boolean> {
  if (isConcealing()) return false;
  const listing = apiService.getBlockedUser({ pagenumber: 1, pagesize: 1 });
  return (await tolerate("Asking whether a code is owed", listing))?.status === "ok";
}

/**
 * Passes the second step of a sign-in, and leads on to the chats: behind the lock, if somebody else
 * may hold the phone since the PIN was entered. Never rejects.
 */
export async function passSecondStep(code: string): Promise<Answer> {
  const isSameAccount = watchAccount();
  // Reset before the request: the chats may arrive sooner than its answer.
  syncLoadingState.reset();
  let answer = await ask("Checking a sign-in code", async () =>
    apiService.verfiyEmailCodeFromLoginV2({ code: await createHash(code) }),
  );
  const isIn = mayHaveServed(answer) && isSameAccount() && (await hasPassed());
  if (isIn) answer = { kind: "ok" };
  if (!isSameAccount()) return { kind: "failed", text: translateText("SOMETHING_WENT_WRONG") };
  if (answer.kind === "ok") await enterAccount();
  return answer.kind === "failed" ? { ...answer, text: translateText("ALERT10") } : answer;
}

/** Whoever can't get at his mail now goes on another day, with all that is here. */
export const turnBackFromCode = (): Promise<void> =>
  signoutProcess({ offersOthers: !isConcealing(), staysLinked: true });

async function isSetUpWith(email: string): Promise<boolean> {
  if (isConcealing()) return false;
  await tolerate("Asking about two-step verification", followServer());
  const { isEnabledTwoFactor, email: held } = corvelService.get();
  return Boolean(isEnabledTwoFactor) && held === email;
}

/** Switches two-step verification on. Only the fields that change are saved. Never rejects. */
export async function confirmSetUp(email: string, code: string): Promise<Answer> {
  const isSameAccount = watchAccount();
  const fields = {
    email,
    isEnabledTwoFactor: true,
    isTwoFactorSource: "email",
    is2FAVerified: true,
  };
  async function save(): Promise<ApiReply> {
    const reply = await apiService.verifyEmailCodeV2({ email, code: await createHash(code) });
    if (reply.status === "ok" && isSameAccount()) {
      await tolerate("Saving two-step verification", corvelService.set(fields));
    }
    return reply;
  }
  const answer = await ask("Switching two-step verification on", () => changeOwnSettings(save));
  const isOn = mayHaveServed(answer) && isSameAccount() && (await isSetUpWith(email));
  return isOn ? { kind: "ok" } : answer;
}

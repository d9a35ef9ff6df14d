import { apiService } from "@/api";
import { isUnauthorised, RefusalError } from "@/api/errors";
import { failureText } from "@/api/refusalText";
import { isUndecided } from "@/api/undecided";
import { currentUserNumber } from "@/core/account";
import { logFailure, tolerate } from "@/core/debugLog";
import { type TextKey, translateText } from "@/core/texts";
import { device } from "@/device";
import { checkPasswordStrength } from "@/services/checks/secrets";
import { forgetGuesses } from "@/services/security/guesses";
import { changeSecret } from "@/services/security/secretChange";
import { passwordDigest } from "@/wire/digest";

/** Why these two entries can't become the password. */
export function newPasswordProblem(password: string, repeated: string): TextKey | undefined {
  if (!password.trim() || !repeated.trim()) return "PASSWORD_CANNOT_BE_EMPTY";
  // Outer blanks that are dropped in silence would be typed again at the next sign-in, and refused.
  if (password !== password.trim()) return "PASSWORD_HAS_OUTER_BLANKS";
  if (password !== repeated) return "ALERT4";
  return checkPasswordStrength(password) ? undefined : "PASS_STRENGTH_PROMPT";
}

/** The proof serves once, so that a change whose answer was lost can't be sent again. */
async function sendPassword(userNumber: string, token: string, Password: string): Promise<void> {
  try {
    const reply = await apiService.changeForgottenPassword(token, { Password });
    if (reply.status === "error") throw new RefusalError(reply.data);
  } catch (error) {
    if (!isUndecided(error)) throw error;
    const question = { userNumber, Password, udid: device.info.uniqueId };
    const asked = apiService.verifyPasswordForForgotPin(question);
    const held = await tolerate("Asking which password holds", asked);
    if (held?.status !== "ok") throw error;
  }
}

export type Change = { kind: "changed" } | { kind: "expired" | "failed"; text: string };

/**
 * Gives a proven account its new password. Whoever else is signed in here stays as they are, since
 * the token that the proof has won travels with this one request only. Never rejects.
 */
export async function setForgottenPassword(
  userNumber: string,
  token: string,
  password: string,
): Promise<Change> {
  try {
    const Password = await passwordDigest(userNumber, password);
    const send = () => sendPassword(userNumber, token, Password);
    const change = { password: Password, isPsdChange: true };
    if (currentUserNumber() === userNumber) await changeSecret(async () => ({ change, send }));
    else await send();
    // Earlier guesses were at another password.
    await tolerate("Lifting the lockout", forgetGuesses(userNumber, "password"));
    return { kind: "changed" };
  } catch (error) {
    logFailure("Setting a new password", error);
    if (isUnauthorised(error)) return { kind: "expired", text: translateText("PROOF_EXPIRED") };
    return { kind: "failed", text: failureText(error) };
  }
}

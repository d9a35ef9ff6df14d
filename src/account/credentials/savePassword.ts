import { apiService } from "@/api";
import { RefusalError, refusalCode } from "@/api/errors";
import { failureText, refusalText } from "@/api/refusalText";
import { sendUntilDecided } from "@/api/undecided";
import { requireCurrentUser } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { logFailure } from "@/core/debugLog";
import { type TextKey, translateText } from "@/core/texts";
import { checkPasswordStrength } from "@/services/checks/secrets";
import { changeSecret } from "@/services/security/secretChange";
import { passwordDigest } from "@/wire/digest";
import type { Refusal } from "@/wire/records/account";
import { serverLockoutText } from "../login/flow/refusals";

export interface Entries {
  /** Stays empty while the PIN is the account's only secret. */
  current: string;
  password: string;
  repeated: string;
}

/** The first thing that is wrong with what was typed. */
export function entryProblem(entries: Entries): TextKey | undefined {
  const { current, password, repeated } = entries;
  const isPsdChange = corvelService.get().isPsdChange && !isConcealing();
  if (isPsdChange && !current) return "ALERT24";
  if (!password) return "ALERT25";
  if (!repeated) return "ALERT26";
  if (password !== repeated) return "ALERT27";
  // Nobody sees blanks at the ends, and each counts when the password is asked for.
  if (password !== password.trim()) return "PASSWORD_HAS_OUTER_BLANKS";
  if (!checkPasswordStrength(password)) return "PASS_STRENGTH_PROMPT";
  return isPsdChange && password === current ? "NEW_PASS_CANNOT_BE_OLD" : undefined;
}

/** `current` is the digest of what was typed for the present one. */
async function sendPassword(digest: string, current: string | undefined): Promise<void> {
  const reply = await apiService.changePassword({ Password: digest }, current);
  if (reply.status === "error") throw new RefusalError(reply.data);
}

function refusedText(refusal: Refusal): string {
  return refusalCode(refusal) === "invalid-creds"
    ? translateText("ALERT28")
    : (serverLockoutText(refusal) ?? refusalText(refusal));
}

/**
 * The server judges the present password, and counts: nobody can find it by trying. Without a password of
 * its own the account has none to type. Resolves with what to tell the person. Never rejects.
 */
export async function changePassword(
  password: string,
  current = "",
): Promise<{ isChanged: boolean; text: string }> {
  try {
    const account = requireCurrentUser();
    const digest = await passwordDigest(account, password);
    const typed = current ? await passwordDigest(account, current) : undefined;
    const hadOwn = corvelService.get().isPsdChange;
    await changeSecret(async () => ({
      change: { password: digest, isPsdChange: true },
      send: () => sendUntilDecided(() => sendPassword(digest, typed)),
    }));
    const text = translateText(hadOwn ? "PASSWORD_CHANGED" : "PASSWORD_ADDED_SUCCESS");
    return { isChanged: true, text };
  } catch (error) {
    logFailure("Changing the password", error);
    const text = error instanceof RefusalError ? refusedText(error.data) : failureText(error);
    return { isChanged: false, text };
  }
}

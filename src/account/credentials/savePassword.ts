import { apiService } from "@/api";
import { RefusalError } from "@/api/errors";
import { failureText } from "@/api/refusalText";
import { isUndecided, sendUntilDecided } from "@/api/undecided";
import { requireCurrentUser } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { inBackground, logFailure } from "@/core/debugLog";
import { type TextKey, translateText } from "@/core/texts";
import { checkPasswordStrength } from "@/services/checks/secrets";
import { adoptIfHeld, adoptPassword } from "@/services/security/ownPassword";
import { checkPassword, ownPin } from "@/services/security/ownPin";
import { passwordDigest } from "@/wire/digest";
import type { ApiReply } from "@/wire/records/account";

export interface Entries {
  /** Stays empty while the PIN is the account's only secret. */
  current: string;
  password: string;
  repeated: string;
}

/** The first thing that is wrong with what was typed. */
export async function entryProblem(entries: Entries): Promise<TextKey | undefined> {
  const { current, password, repeated } = entries;
  const isPsdChange = corvelService.get().isPsdChange && !isConcealing();
  if (isPsdChange && !current) return "ALERT24";
  if (!password) return "ALERT25";
  if (!repeated) return "ALERT26";
  if (password !== repeated) return "ALERT27";
  // Nobody sees them, and each counts when the password is asked for.
  if (password !== password.trim()) return "PASSWORD_HAS_OUTER_BLANKS";
  if (!checkPasswordStrength(password)) return "PASS_STRENGTH_PROMPT";
  // Whoever knows only the decoy PIN could find the password by trying.
  if (isConcealing()) return undefined;
  if (!(await checkPassword(isPsdChange ? current : ownPin()))) return "ALERT28";
  return isPsdChange && password === current ? "NEW_PASS_CANNOT_BE_OLD" : undefined;
}

async function sendPassword(digest: string): Promise<ApiReply> {
  try {
    return await sendUntilDecided(() => apiService.changePassword({ Password: digest }));
  } catch (error) {
    if (isUndecided(error)) inBackground("Asking which password holds", adoptIfHeld(digest));
    throw error;
  }
}

/** Resolves with what to tell the person. Never rejects. */
export async function changePassword(
  password: string,
): Promise<{ isChanged: boolean; text: string }> {
  const isSameAccount = watchAccount();
  try {
    const digest = await passwordDigest(requireCurrentUser(), password);
    const reply = await sendPassword(digest);
    if (reply.status === "error") throw new RefusalError(reply.data);
    const text = translateText(
      corvelService.get().isPsdChange ? "PASSWORD_CHANGED" : "PASSWORD_ADDED_SUCCESS",
    );
    if (isSameAccount()) await adoptPassword(digest);
    return { isChanged: true, text };
  } catch (error) {
    logFailure("Changing the password", error);
    return { isChanged: false, text: failureText(error) };
  }
}

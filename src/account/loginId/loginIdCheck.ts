/*
 * Judges a typed login ID, first by local rules and then by asking the server. Each change clears
 * the verdict and restarts a pause; when that runs out, the tidied text goes to `judge`, which
 * calls `verdictOn` only if no rule is broken. The timer and the reply guard work as a pair: one
 * drops a check that hasn't begun, the other an answer that comes too late.
 */
import { useEffect, useRef, useState } from "react";
import { apiService } from "@/api";
import { limitText } from "@/api/refusalText";
import { createReplyGuard } from "@/core/async/lateReplies";
import { logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { withoutUnseen } from "@/core/helpers/text";
import { type TextKey, translateText } from "@/core/texts";
import { hasAlphanumeric } from "@/services/checks/names";
import { latinDigits } from "@/wire/numbers";

const LONGEST = 32;
const PAUSE_MS = 800;

/** The first rule that a login ID breaks. */
export function brokenRule(loginId: string): TextKey | undefined {
  // The order decides which message is shown when several rules are broken: `..quiet.otter` is
  // reported for its dot at the edge, not for the two in a row.
  if (loginId.length < globalState.loginIDMinimumLength) return "SHOULD_BE_MINIMUM_7_CHARACTERS";
  if (loginId.startsWith(".") || loginId.endsWith(".")) return "CANNOT_START_END_DOT";
  if (loginId.length > LONGEST) return "LOGINID_EXCEEDING_32";
  if (/^\d+$/.test(loginId)) return "MUST_CONTAIN_AT_LEAST_ONE_ALPHABET";
  // `\w` covers just the unaccented Latin letters, the digits and the underscore, so `é` is
  // refused.
  if (!hasAlphanumeric(loginId) || !/^[\w.-]+$/.test(loginId)) return "SHOULD_BE_ALPHANUMERICS";
  if (loginId.includes("..")) return "CANNOT_CONTAIN_CONSECUTIVE_DOT";
  return undefined;
}

export interface LoginIdCheck {
  /** Empty unless the server has found just this text to be free. */
  accepted: string;
  isChecking: boolean;
  error?: string;
}

const NOTHING: LoginIdCheck = { accepted: "", isChecking: false };

async function verdictOn(loginId: string): Promise<LoginIdCheck> {
  try {
    const reply = await apiService.verifyLoginID(loginId);
    // An `ok` means free only if it carries no data. With data it ends as `INVALID_LOGINID`, as
    // does a refusal without a limit text.
    if (reply.status === "ok" && !reply.data) return { ...NOTHING, accepted: loginId };
    const limit = reply.status === "error" ? limitText(reply.data) : undefined;
    return { ...NOTHING, error: limit ?? translateText("INVALID_LOGINID") };
  } catch (error) {
    logFailure("Checking a login ID", error);
    return { ...NOTHING, error: translateText("REQUEST_FAILED") };
  }
}

/** Judges what is typed once the typing pauses. Every change withdraws the last verdict at once. */
export function useLoginIdCheck() {
  const [check, setCheck] = useState(NOTHING);
  const [guard] = useState(createReplyGuard);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(
    () => () => {
      clearTimeout(timer.current);
      guard.cancel();
    },
    [guard],
  );

  async function judge(loginId: string): Promise<void> {
    const rule = brokenRule(loginId);
    if (rule) {
      return setCheck({
        ...NOTHING,
        error: translateText(rule, globalState.loginIDMinimumLength),
      });
    }
    // Taken before the wait, so that a change or an unmounting during it makes this reply
    // unwanted.
    const isWanted = guard.begin();
    setCheck({ ...NOTHING, isChecking: true });
    const verdict = await verdictOn(loginId);
    if (isWanted()) setCheck(verdict);
  }

  function onChange(loginId: string): void {
    clearTimeout(timer.current);
    // Clearing the timer can't stop a request that is already out, so its reply is disowned as
    // well.
    guard.cancel();
    setCheck(NOTHING);
    // The tidied text is the one judged and accepted: " quiet.otter " is checked, and later saved,
    // as "quiet.otter".
    timer.current = setTimeout(
      () => void judge(latinDigits(withoutUnseen(loginId)).trim()),
      PAUSE_MS,
    );
  }

  return { check, onChange };
}

/*
 * Looks an account up on the server, by its number or by its login ID, and folds every result into
 * one AccountCheck. Input that fails the local test is refused without a request. After that, an
 * ok reply becomes "found", an error reply "refused" and a rejected call "failed", so callers
 * branch on the kind and need no catch.
 */
import { apiService } from "@/api";
import type { RecoveryOptions } from "@/api/endpoints/recovery";
import { limitText } from "@/api/refusalText";
import { pinLengthOf } from "@/core/changedPin";
import type { PinLength } from "@/core/corvel";
import { withoutUnseen } from "@/core/helpers/text";
import { type TextKey, translateText } from "@/core/texts";
import { device } from "@/device";
import { isUserNumber, latinDigits } from "@/wire/numbers";
import type { Refusal } from "@/wire/records/account";
import { signInFailureText } from "./refusals";

const SHORTEST_LOGIN_ID = 7;

export interface FoundAccount {
  userNumber: string;
  pinLength: PinLength;
  recovery: RecoveryOptions;
}

export type AccountCheck =
  { kind: "found"; account: FoundAccount } | { kind: "refused" | "failed"; text: string };

const refused = (key: TextKey): AccountCheck => ({ kind: "refused", text: translateText(key) });
const failed = (error: unknown): AccountCheck => ({
  kind: "failed",
  text: signInFailureText(error),
});

function notFound(refusal: Refusal, key: TextKey): AccountCheck {
  // The text from limitText goes first; the caller's key serves only where that gives null or
  // undefined.
  return { kind: "refused", text: limitText(refusal) ?? translateText(key) };
}

/**
 * For a login ID, the number comes from the server's reply, not from what was typed.
 */
function found(userNumber: string, recovery: RecoveryOptions): AccountCheck {
  return { kind: "found", account: { userNumber, pinLength: pinLengthOf(recovery), recovery } };
}

/** Asks the server about the account of a Quon. Never rejects. */
export async function onLogin(userNumber: string): Promise<AccountCheck> {
  if (!isUserNumber(userNumber)) return refused("ENTER_VALID_QUON");
  return apiService
    .validateYarvoNumberV2({ userNumber, Udid: device.info.uniqueId })
    .then((reply) =>
      reply.status === "ok" ? found(userNumber, reply.data) : notFound(reply.data, "INVALID_QUON"),
    )
    .catch(failed);
}

/** Looks the account up by its login ID. */
export async function loginWithLoginID(typed: string): Promise<AccountCheck> {
  // Cleaned before it is measured, so padding can't make up the length: " abc123 " counts as 6 and
  // is refused, "abc1234" as 7 and is sent.
  const loginId = latinDigits(withoutUnseen(typed)).trim();
  if (loginId.length < SHORTEST_LOGIN_ID) return refused("ENTER_VALID_LOGIN_ID");
  return apiService
    .validateLoginID({ loginId })
    .then((reply) =>
      reply.status === "ok"
        ? found(reply.data.quon, reply.data)
        : notFound(reply.data, "INVALID_LOGIN_ID"),
    )
    .catch(failed);
}

import { apiService } from "@/api";
import type { RecoveryOptions } from "@/api/endpoints/recovery";
import { type TextKey, translateText } from "@/core/texts";
import { device } from "@/device";
import { PINLENGTH } from "@/wire/enums";
import { isUserNumber } from "@/wire/numbers";
import { signInFailureText } from "./refusals";

const SHORTEST_LOGIN_ID = 7;

export interface FoundAccount {
  userNumber: string;
  pinLength: 4 | 6;
  recovery: RecoveryOptions;
}

export type AccountCheck =
  { kind: "found"; account: FoundAccount } | { kind: "refused" | "failed"; text: string };

const refused = (key: TextKey): AccountCheck => ({ kind: "refused", text: translateText(key) });
const failed = (error: unknown): AccountCheck => ({
  kind: "failed",
  text: signInFailureText(error),
});

function found(userNumber: string, recovery: RecoveryOptions): AccountCheck {
  const pinLength = recovery.pinStatus === PINLENGTH.SIX ? 6 : 4;
  return { kind: "found", account: { userNumber, pinLength, recovery } };
}

/** Asks the server about the account of a Quon. Never rejects. */
export async function onLogin(userNumber: string): Promise<AccountCheck> {
  if (!isUserNumber(userNumber)) return refused("ENTER_VALID_QUON");
  return apiService
    .validateYarvoNumberV2({ userNumber, Udid: device.info.uniqueId })
    .then((reply) =>
      reply.status === "ok" ? found(userNumber, reply.data) : refused("INVALID_QUON"),
    )
    .catch(failed);
}

/** The same for a login ID. */
export async function loginWithLoginID(loginId: string): Promise<AccountCheck> {
  if (loginId.length < SHORTEST_LOGIN_ID) return refused("ENTER_VALID_LOGIN_ID");
  return apiService
    .validateLoginID({ loginId })
    .then((reply) =>
      reply.status === "ok" ? found(reply.data.quon, reply.data) : refused("INVALID_LOGIN_ID"),
    )
    .catch(failed);
}

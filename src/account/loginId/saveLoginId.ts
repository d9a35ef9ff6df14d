/*
 * Sends a login ID to the server, stores it in the account's own record and turns refusals and
 * thrown errors alike into a text. The sending and storing run as one step inside
 * `changeOwnSettings`.
 */
import { apiService } from "@/api";
import { refusalCode } from "@/api/errors";
import { failureText, refusalText } from "@/api/refusalText";
import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { logFailure, tolerate } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { changeOwnSettings, followIfUndecided } from "@/services/session/serverCopy";
import type { ApiReply } from "@/wire/records/account";

/** Resolves with what to tell the person if the ID wasn't saved. Never rejects. */
export async function saveLoginId(loginId: string): Promise<string | undefined> {
  // Begun before the request, so that a change of account during the wait is noticed and the ID
  // isn't written to another account's record.
  const isSameAccount = watchAccount();
  async function save(): Promise<ApiReply> {
    // Read when the step runs, as it decides between editing and setting.
    const { userLoginID: present } = corvelService.get();
    const reply = await (present
      ? apiService.editLoginID(present, loginId)
      : apiService.setLoginID(loginId));
    if (reply.status === "ok" && isSameAccount()) {
      await tolerate("Storing the login ID", corvelService.set({ userLoginID: loginId }));
    }
    return reply;
  }
  try {
    const reply = await changeOwnSettings(save);
    if (reply.status === "ok") return undefined;
    // Possible even after a good check, since someone else can take the ID in between.
    const isTaken = refusalCode(reply.data) === "login_id_taken";
    return isTaken ? translateText("LOGID_ALREADY_TAKEN") : refusalText(reply.data);
  } catch (error) {
    logFailure("Saving the login ID", error);
    followIfUndecided(error);
    return failureText(error);
  }
}

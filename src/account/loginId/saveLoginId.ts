import { apiService } from "@/api";
import { refusalCode } from "@/api/errors";
import { failureText, refusalText } from "@/api/refusalText";
import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { logFailure, tolerate } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { followIfUndecided } from "@/services/session/serverCopy";

/** Resolves with what to tell the person if the ID wasn't saved. Never rejects. */
export async function saveLoginId(loginId: string): Promise<string | undefined> {
  const isSameAccount = watchAccount();
  const { userLoginID: present } = corvelService.get();
  try {
    const reply = await (present
      ? apiService.editLoginID(present, loginId)
      : apiService.setLoginID(loginId));
    if (reply.status === "error") {
      const isTaken = refusalCode(reply.data) === "login_id_taken";
      return isTaken ? translateText("LOGID_ALREADY_TAKEN") : refusalText(reply.data);
    }
  } catch (error) {
    logFailure("Saving the login ID", error);
    followIfUndecided(error);
    return failureText(error);
  }
  if (isSameAccount()) {
    await tolerate("Storing the login ID", corvelService.set({ userLoginID: loginId }));
  }
  return undefined;
}

import { apiService } from "@/api";
import { askOnceReachable } from "@/api/undecided";
import { requireCurrentUser } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";

/** Takes over a new password of the signed-in account, once the server has it. */
export async function adoptPassword(digest: string): Promise<void> {
  await tolerate(
    "Saving the new password",
    corvelService.set({ password: digest, isPsdChange: true }),
  );
  // The change has ended every token from before it.
  await tolerate("Renewing the token", apiService.getAuthToken(true));
}

/** For a change whose answer was lost. With the old password, the phone would soon be signed out. */
export function adoptIfHeld(digest: string): Promise<void> {
  const isSameAccount = watchAccount();
  const userNumber = requireCurrentUser();
  return askOnceReachable(async () => {
    const reply = await apiService.nodeAuth({ userNumber, password: digest });
    if (reply.status === "ok" && isSameAccount()) await adoptPassword(digest);
  });
}

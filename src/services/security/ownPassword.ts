import { apiService } from "@/api";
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

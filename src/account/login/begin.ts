import { globalState } from "@/core/globalState";
import { navigationEmit } from "@/core/navigation";
import { onNewestPage } from "@/services/session/freshPage";
import { mayUseThisWindow } from "./installFirst";

/** From a page that introduces Yarvo to the sign-up or the sign-in. */
export async function begin(
  routeName: "registerNumberScreen" | "loginNumberScreen",
): Promise<void> {
  if (!(await mayUseThisWindow())) return;
  // Whoever adds an account to the one that is signed in still comes from that.
  if (!globalState.currentUser) await onNewestPage({ routeName });
  navigationEmit({ type: "navigate", routeName });
}

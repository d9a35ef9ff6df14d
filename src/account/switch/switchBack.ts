import { socketEmitter } from "@/core/commands";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { dbService } from "@/db";

/** Abandons an account switch and leads back to the account that it began from. */
export async function switchBackToPreviousAccount(): Promise<void> {
  const previous = globalState.isSwitchingFrom;
  if (!previous) return;
  const user = await dbService.getRememberAccount(previous);
  if (!user || globalState.isSwitchingFrom !== previous) return;
  socketEmitter({ type: "disconnectSocket" });
  navigationEmit({
    type: "reset",
    routeName: Screens.initSelectionPage,
    params: { user, isFromSettings: true },
  });
  globalState.isSwitchingFrom = "";
}

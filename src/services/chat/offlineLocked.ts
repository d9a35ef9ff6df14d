import { isConcealing } from "@/core/appLock";
import { navigationEmit, Screens } from "@/core/navigation";
import { dbService } from "@/db";

/** Under the reverse or the decoy PIN the list opens empty. */
export async function navigateToOfflineLockedConversations(): Promise<void> {
  const params = isConcealing()
    ? undefined
    : { lockedContacts: (await dbService.getOfflineLockedConversations()) ?? [] };
  navigationEmit({ type: "navigate", routeName: Screens.OfflineLockedList, params });
}

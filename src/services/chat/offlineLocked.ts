/*
 * Loads the conversations under the offline lock first, then opens their screen, with an empty
 * list if the query gives none.
 */
import { navigationEmit, Screens } from "@/core/navigation";
import { dbService } from "@/db";

export async function navigateToOfflineLockedConversations(): Promise<void> {
  const params = { lockedContacts: (await dbService.getOfflineLockedConversations()) ?? [] };
  navigationEmit({ type: "navigate", routeName: Screens.OfflineLockedList, params });
}

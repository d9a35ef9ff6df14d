/** Nothing in the app calls these. They are part of what this room offers. */

import { requireCurrentUser } from "../account";
import { corePorts } from "../corePorts";

export async function clearConversations(): Promise<void> {
  await corePorts.db.deleteAllConversations(requireCurrentUser());
}

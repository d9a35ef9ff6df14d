import { dbService } from "@/db";
import type { GroupKeyChange } from "../engines";
import { groupEngine } from "../engines";

export async function processKeyChangeCase(change: GroupKeyChange): Promise<void> {
  await (await groupEngine.load()).createGroupKey(change);
}

/** A change for a group that isn't stored is dropped. */
export async function processKeyChange(change: GroupKeyChange): Promise<void> {
  if (await dbService.getConversationsbyId(change.groupId)) await processKeyChangeCase(change);
}

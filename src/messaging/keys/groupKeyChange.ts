import { requireCurrentUser } from "@/core/account";
import { logFailure } from "@/core/debugLog";
import { secrets } from "@/core/prefs";
import { dbService } from "@/db";
import { socketService } from "@/transport";
import { EScoketEvents } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import type { GroupKeyChange } from "../engines";
import { groupEngine } from "../engines";

/** A change for a group that isn't stored is dropped. */
export async function processKeyChange(change: GroupKeyChange): Promise<void> {
  if (await dbService.getConversationsbyId(change.groupId)) await processKeyChangeCase(change);
}

export async function processKeyChangeCase(change: GroupKeyChange): Promise<void> {
  const account = requireCurrentUser();
  const groups = await groupEngine.load();
  const { groupId, created } = change;

  const stored = secrets.groupKeys.of(groupId, account).get();
  await dbService
    .updateConversationsbyId(groupId, { sharedKey: textFrom(stored.sharedKey) }, account)
    .catch((error: unknown) => logFailure("Storing a group's key", error));
  await groups.createGroupKey(change);

  if (created) {
    socketService.emitSocketEvent(EScoketEvents.GROUP_MESSAGES_REMOVE_MESSAGES_BY_ID, {
      messageId: created,
      userNumber: account,
    });
  }
}

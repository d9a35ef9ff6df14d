import { currentUserNumber } from "@/core/account";
import { dbService } from "@/db";
import { deleteTerminatedCallLogsFromServer, refreshCallLogs } from "@/messaging/chats/callLogs";
import { emitCallLogsDeletedSync } from "@/messaging/control/ownDevices/emit";
import { createChatID } from "@/messaging/friends/lookup";
import { EMsgTypes } from "@/wire/enums";
import type { CallLogRecord } from "@/wire/records/callLog";
import { deleteAllLogs } from "../retention/callLogs";

const otherOf = ({ caller, receiver }: CallLogRecord) =>
  caller === currentUserNumber() ? receiver : caller;

/** A call without an id is known by its message alone. */
async function deleteCall(call: CallLogRecord): Promise<void> {
  if (call.id) return dbService.deleteCallLog(call.id);
  const conversationId = createChatID(otherOf(call));
  await dbService.deleteCallLogMsgFromChat({ conversationId, created: call.dateAdded });
  await dbService.setLastMessageOnMessageDelete(conversationId);
}

/** From the list, the chats, the account's other devices and the server. */
export async function deleteCalls(calls: readonly CallLogRecord[]): Promise<void> {
  for (const call of calls) await deleteCall(call);
  await emitCallLogsDeletedSync(calls.map(({ dateAdded }) => dateAdded));
  await refreshCallLogs();
  await deleteTerminatedCallLogsFromServer(calls.flatMap(({ id }) => id || []));
}

/** Also those that are too old for the list. Rejects, with all still there, when the server can't be reached. */
export async function deleteEveryCall({ isMissedOnly }: { isMissedOnly: boolean }): Promise<void> {
  const messages = await dbService.getAllCallMessages();
  const deleted = messages.filter(
    ({ isMine, type, messageType }) =>
      !isMissedOnly || (!isMine && [type, messageType].includes(EMsgTypes.missedCall)),
  );
  await deleteAllLogs(isMissedOnly ? { selectedTab: "missed_calls" } : {});
  await emitCallLogsDeletedSync(deleted.map(({ created }) => created));
  await refreshCallLogs();
}

import { inBackground, tolerate } from "@/core/debugLog";
import { ALL_THAT_LEAVES } from "@/db/pendingEvents";
import { commitAndTellChat } from "@/messaging/outbox/queue";
import { EGroupTypes } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import type { MessageRecord } from "@/wire/records/message";
import { fieldsOfRequest } from "../record/changes";
import { storeGroupFields } from "../record/groups";
import { systemMessage } from "../send/system";
import { emitRequests, requireGroup } from "./telling";

async function repeat({ conversationId: groupId, created, metaData }: MessageRecord) {
  const own = await requireGroup(groupId);
  const { account, group } = own;
  const gone = textFrom(metaData.receiver);
  if (!group.chatContainIDs.includes(gone)) return;
  const message = systemMessage(groupId, EGroupTypes.REMOVE_USER, gone, created);
  const request = { type: EGroupTypes.CREATE_MESSAGE, groupId, message } as const;
  const change = () => storeGroupFields(group, fieldsOfRequest(request, group, account), account);
  const tell = () => inBackground("Telling who has left", emitRequests(own, [request]));
  // What the account has written there goes ahead, as it did when it left.
  const about = gone === account ? ALL_THAT_LEAVES : undefined;
  await commitAndTellChat({ account, chatId: groupId }, { change, tell, about });
}

/**
 * For a server that has forgotten who left a group, or was put out of it. The lines in the chats say so. It judges each
 * by its date, and refuses what has been overruled since.
 */
export async function repeatDepartures(lines: readonly MessageRecord[]): Promise<void> {
  for (const line of lines) await tolerate("Telling who has left", repeat(line));
}

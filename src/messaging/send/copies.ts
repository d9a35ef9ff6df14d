import type { MessageRecord } from "@/wire/records/message";
import { emitSealed } from "../outbox/handOver";
import { needsUpload, sealerOf } from "../outbox/queue";
import { outgoingOf } from "../outbox/transmit";
import { forgetUpload, prepare } from "../outbox/uploads";

/** Sends a group's message that has long left once more, to these members only. Its row stays as it is. */
export async function sendCopy(row: MessageRecord, onlyTo: readonly string[]): Promise<void> {
  const { user: account, conversationId: chatId } = row;
  const route = { account, chatId };
  const recipient = await sealerOf(route).reach(route, row.type);
  if (needsUpload(row)) await prepare(row, await recipient.fileKey(row));
  const options = { onlyTo, time: row.time };
  emitSealed(await recipient.seal(await outgoingOf(row, recipient), options), account);
  forgetUpload(row);
}

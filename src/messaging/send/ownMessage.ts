import { getUniqueMessageTime } from "@/core/time/clock";
import { EMsgSendTypes } from "@/wire/enums";
import { type MessageRecord, messageFrom } from "@/wire/records/message";
import type { Route } from "../outbox/sealer";

/** A new message of the account's own. Given a `duration` in seconds, it disappears. */
export function ownMessage({
  account,
  chatId,
  created = String(getUniqueMessageTime()),
  ...fields
}: Route & Partial<MessageRecord>): MessageRecord {
  return messageFrom({
    conversationId: chatId,
    created,
    time: created,
    user: account,
    messageType: fields.duration ? EMsgSendTypes.bubble : EMsgSendTypes.normal,
    isMine: true,
    renderTime: true,
    ...fields,
  });
}

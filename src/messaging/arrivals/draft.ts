import { BLANKED } from "@/db/messages/rows";
import type { Travelling } from "@/db/messages/written";
import { EMsgSendTypes } from "@/wire/enums";
import { numberFrom } from "@/wire/fields";
import type { MessageDraft } from "@/wire/records/message";
import type { Incoming } from "./incoming";
import { remoteMediaMetaData, remoteMetaData } from "./safety";

/** The fields that say whose a row is. An own message that came from another device has already been sent there. */
export const sideOf = (isOwnCopy: boolean) => ({
  isMine: isOwnCopy,
  isMsgSent: isOwnCopy,
  myOwnSyncMessage: isOwnCopy,
});

/** The row for a message. Only the fields named here are the sender's to decide. */
export function draftOf(
  { message, isOwnCopy }: Incoming,
  content: string,
): MessageDraft & Travelling {
  const disappears = message.messageType === EMsgSendTypes.bubble;
  return {
    conversationId: message.conversationId,
    created: message.created,
    time: message.time,
    type: message.type,
    messageType: message.messageType,
    user: message.user,
    content,
    duration: numberFrom(message.duration),
    // The timer starts when the message is seen here.
    bubbleMessageAddedTime: disappears ? "" : message.bubbleMessageAddedTime,
    metaData: remoteMetaData(message.metaData),
    imageMetaData: remoteMediaMetaData(message.imageMetaData),
    ...sideOf(isOwnCopy),
    sentTime: isOwnCopy ? Number(message.time) : null,
    isMediaUploaded: isOwnCopy,
  };
}

/** For a message that was deleted for everyone before it got here. */
export function tombstoneOf(incoming: Incoming): MessageDraft {
  const metaData = { deletedBy: incoming.message.user };
  const erased = { ...BLANKED, isDeleted: true, isMsgDeleted: true, metaData, imageMetaData: {} };
  return { ...draftOf(incoming, ""), ...erased };
}

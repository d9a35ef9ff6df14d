import { hasTrait } from "@/wire/messageTypes";
import {
  type MessageDraft,
  type MessageKey,
  type MessageMetaData,
  type MessageRecord,
  messageFrom,
} from "@/wire/records/message";
import { currentAccount } from "../engine/account";
import { writeAll } from "../engine/execute";
import { pickColumns } from "../engine/statements";
import { storedContent } from "./content";
import { ALIVE, and, byKey, ifFleeting } from "./filter";
import {
  jsonColumn,
  setColumns,
  setColumnsQuietly,
  setStatement,
  setVisualStatement,
} from "./rows";
import { fieldsWritten } from "./written";

const ANNOUNCEMENT_ACTION = "action:InviteFriends";

const CHANGED = fieldsWritten("changed");

/**
 * Writes a changed message back whole: a field that the record lacks is cleared. A message that was
 * deleted or ran out while the caller held its record stays as it is.
 */
export async function updateMessagebyId(
  draft: MessageDraft,
  account = currentAccount(),
): Promise<void> {
  const message = messageFrom({ ...draft, content: storedContent(draft, ANNOUNCEMENT_ACTION) });
  await setColumns(
    {
      ...pickColumns(message, CHANGED),
      metaData: jsonColumn(message.metaData),
      imageMetaData: jsonColumn(message.imageMetaData),
      reactions: jsonColumn(message.reactions),
      translatedText: message.translatedText || null,
      nmk: message.nmk || null,
      // A record read before the delivery report came must not take the mark away.
      lastDelivered: message.lastDelivered ?? undefined,
    },
    and(byKey(account, draft), ALIVE, ifFleeting(message)),
  );
}

/**
 * Changes only the text, so a reaction, a mark or a file that has come since the row was read
 * stays. For a text that no key has opened, the new words are all there is. A picture that no key
 * has opened is still awaited.
 */
export async function storeEditedText(
  row: MessageRecord,
  text: string,
  account: string,
  metaData?: MessageMetaData,
  edited = true,
): Promise<void> {
  const living = and(byKey(account, row), ALIVE, ifFleeting(row));
  const isCaption = hasTrait(row.type, "captioned");
  const changes = {
    content: isCaption ? undefined : text,
    metaData: metaData && jsonColumn(metaData),
    isDecryptionFailed: isCaption ? undefined : false,
    edited,
    translatedText: null,
    forceCalculateMessageHeightFlag: true,
  };
  await writeAll([
    setStatement(changes, living),
    ...(isCaption ? [setVisualStatement("text", text, living)] : []),
  ]);
}

/** Replaces the notice that the call was missed, which may be unread. */
export function storeAnsweredCall(notice: MessageDraft, account: string): Promise<void> {
  const { content, messageType } = messageFrom({ ...notice, content: storedContent(notice) });
  const living = and(byKey(account, notice), ALIVE);
  return setColumns({ content, messageType, renderTime: true }, living);
}

/** Stores the message's own part of its key in a public group. */
export function setMessageNonce(key: MessageKey, nmk: string, account: string): Promise<void> {
  return setColumns({ nmk }, byKey(account, key));
}

export function updateMessageContentByCreated(key: MessageKey, content: string): Promise<void> {
  return setColumnsQuietly({ content }, and(byKey(currentAccount(), key), ALIVE));
}

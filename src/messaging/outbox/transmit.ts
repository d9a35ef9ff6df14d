/** The last steps of one row: it is sealed, handed over, and marked. */
import { getAccurateTime, getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { commitAndTell, sendReleased } from "@/transport";
import { isOneToOne } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { isPlausible } from "@/wire/time";
import { storeLeft } from "../chats/allowance";
import { assertSignedIn } from "../friends/store";
import type { OutgoingMessage } from "./envelope";
import {
  AwaitingOthersError,
  emitSealed,
  MessageRefusedError,
  markSent,
  sendNow,
  UnansweredError,
} from "./handOver";
import type { Recipient, Sealed, SealOptions } from "./sealer";
import { forgetUpload, withUpload } from "./uploads";

/** The files went up too long ago, or under a key that the recipient no longer reads with. */
export class UploadOutdatedError extends MessageRefusedError {}

/** The row as it travels: in place of its files stands their address. */
export async function outgoingOf(
  row: MessageRecord,
  recipient: Recipient,
): Promise<OutgoingMessage> {
  if (!hasTrait(row.type, "uploaded")) return row;
  const message = withUpload(row, await recipient.fileKey(row));
  if (!message) throw new UploadOutdatedError("The files have to go up again");
  return message;
}

/** The key of a companion app's file follows it as a message of its own. */
function sealCompanionKey(file: MessageRecord, recipient: Recipient): Promise<Sealed> {
  const message = {
    conversationId: file.conversationId,
    created: String(getUniqueMessageTime()),
    type: EMsgTypes.vemmoMeta,
    content: JSON.stringify({ key: file.vemmoMeta, created: file.created }),
  };
  return recipient.seal(message, { isSilent: true });
}

/** One commit, so that no kill leaves a sent message with its edits still held. */
async function recordSent(row: MessageRecord, sealed: Sealed, options: SealOptions) {
  const { conversationId: chatId, user: account } = row;
  const isLifted = options.isPendingMessage && !options.time && !hasTrait(row.type, "still");
  // A message written offline by a clock that ran ahead would stand below its answers for ever.
  const isAhead = !isPlausible(Number(row.time), getAccurateTime());
  const marking = [
    markSent(row, account),
    isAhead && dbService.updateMessageTime(row, String(getUniqueMessageTime()), account),
    sealed.onSent?.(),
    isLifted && dbService.updateConversationUpdated(chatId, getAccurateTime(), account),
  ];
  const [released] = await Promise.all([dbService.releaseHeldEvents(chatId, account), ...marking]);
  forgetUpload(row);
  sendReleased(released);
}

/**
 * How a message leaves that a server which was put back has forgotten. In a group it goes to those alone who were to have
 * it then: somebody who had been put out may be in it again.
 */
async function asBefore(row: MessageRecord): Promise<SealOptions> {
  const isInGroup = !isOneToOne(row.conversationId);
  const onlyTo = isInGroup && { onlyTo: await dbService.getMissingRecipients(row) };
  return { isSilent: true, time: row.time, ...onlyTo };
}

/** Somebody who is leaving a group would be kept there until others let his last words go. */
async function orGivenUp(error: unknown, { conversationId, user }: MessageRecord) {
  const isGivenUp =
    error instanceof AwaitingOthersError && (await dbService.isLeavingGroup(conversationId, user));
  return isGivenUp ? new MessageRefusedError(error.message) : error;
}

/** `row` has just been read, in its chat's turn. */
export async function transmit(
  row: MessageRecord,
  recipient: Recipient,
  given: SealOptions,
): Promise<void> {
  const account = row.user;
  assertSignedIn(account);
  const options = row.sentTime === null ? given : { ...given, ...(await asBefore(row)) };
  const sealed = await recipient.seal(await outgoingOf(row, recipient), options);
  const sequel = row.type === EMsgTypes.vemmoMediaFile && (await sealCompanionKey(row, recipient));
  const sending = dbService.whileLeaving(row, account, () => sendNow(sealed, account));
  const reply = await sending.catch(async (reason: unknown) => {
    const error = await orGivenUp(reason, row);
    if (error instanceof MessageRefusedError) await dbService.updateMessageRefused(row, account);
    if (error instanceof UnansweredError) await storeLeft(row.conversationId, 0, account);
    throw error;
  });
  await commitAndTell(
    () =>
      Promise.all([
        recordSent(row, sealed, options),
        storeLeft(row.conversationId, reply.leftUntilAnswer, account),
      ]),
    () => sequel && emitSealed(sequel, account),
  );
}

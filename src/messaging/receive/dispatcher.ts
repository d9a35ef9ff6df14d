/** The `chatConfig` events that arrive while the app is connected. */
import * as z from "zod/mini";
import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { allowCommunicationChannel } from "@/core/channels";
import { inBackground, tolerate, writeLogToFile } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { dbService } from "@/db";
import { EMsgTypes, ESocketChatConfigEvents as Kinds } from "@/wire/enums";
import { numberFrom, textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { wireMessageShape } from "@/wire/socket/chatConfig";
import { checked, idShape, textShape } from "@/wire/socket/shapes";
import type { Road } from "../arrivals/incoming";
import { inChatOrder } from "../arrivals/order";
import { storeLeft } from "../chats/allowance";
import { releaseServerCopy } from "../control/serverCopy";
import { isKeptFrom } from "../friends/kept";
import { takeReadMark } from "../telling/readSync";
import { takeInChat } from "./chatIntake";
import { processAdminNotice } from "./effects/adminBlock";
import { idsShape, leaveTombstones } from "./effects/changes";
import { admit, partnerFor } from "./pair/admit";
import { findPairSource } from "./pair/source";

const envelopeShape = z.looseObject({
  type: z.string(),
  from: textShape,
  conversationId: textShape,
});

interface ChatEvent {
  envelope: z.output<typeof envelopeShape>;
  from: string;
  chatId: string;
  account: string;
}

type Reader = (event: ChatEvent) => Promise<void>;

/** `type` is given for the notices whose kind alone says what they are. */
function messageReader(road: Road, type?: string): Reader {
  return async ({ envelope, from, chatId, account }) => {
    const given = recordFrom(envelope.message);
    const message = checked(wireMessageShape, { ...given, type: type ?? given.type });
    const arrival = message && admit({ ...message, sender: from, conversationId: chatId }, account);
    if (!arrival) {
      writeLogToFile(`Dropped a malformed ${envelope.type} from ${from}`);
      return releaseServerCopy({ created: given.created, conversationId: chatId }, account);
    }

    const chat = { ...arrival, arrivals: [arrival] };
    await takeInChat({ ...chat, findSource: () => findPairSource(chat) }, road);
    // Some servers ask for this. Ours hears on the socket what has come.
    if (envelope.subType !== "delete_msgs") return;
    if (await dbService.getMessagebyCreated(arrival.message, account)) {
      const deletion = apiService.deleteSingleMessage(arrival.message.created);
      inBackground("Deleting a message on the server", deletion);
    }
  };
}

const markNotDelivered: Reader = async ({ envelope, chatId, account }) => {
  const created = checked(idShape, recordFrom(envelope.message).created);
  const key = { conversationId: chatId, created: created ?? "", user: account };
  const stored = await dbService.getMessagebyCreated(key, account);
  if (!stored) return;
  await dbService.updateMessagebyId({ ...stored, isMessageDelivered: false }, account);
};

/** These words go ahead of messages that say when that was. */
const deleteListed: Reader = async (event) => {
  if (await isKeptFrom(event.from, event.account)) return;
  await leaveTombstones(event, event.from, checked(idsShape, event.envelope.ids) ?? []);
};

/** A request was accepted: the account's by the partner, or his on another of the account's devices. */
const allowCommunication: Reader = async ({ envelope, from, chatId, account }) => {
  const isOwnWord = from === account;
  // What was left for a request holds no more.
  const accepted = isOwnWord ? { isSpam: false } : { isInFriendsSpam: false, leftUntilAnswer: "" };
  // The chat may have been erased here since.
  if (await dbService.getConversationsbyId(chatId, account)) {
    await dbService.updateConversationsbyId(chatId, accepted, account);
  }
  if (!isOwnWord) emitLocalEvent(allowCommunicationChannel(chatId), envelope.data);
};

/**
 * How many more messages the partner takes, which the server says after a call, a notice, or a
 * message from another of the account's devices.
 */
const takeWhatIsLeft: Reader = async ({ envelope, from, chatId, account }) => {
  if (from === account) await storeLeft(chatId, numberFrom(envelope.left), account);
};

/** These events act inside one chat, and only when one of its two members sends them. */
const CHAT_READERS = new Map<string, Reader>([
  [Kinds.CREATE, messageReader("live")],
  [Kinds.SPAM_MESSAGE, messageReader("request")],
  [Kinds.REVERSE_PIN_TRIGGERED, messageReader("live", EMsgTypes.reversePinTriggered)],
  [Kinds.MESSAGE_NOT_DELIVERED, markNotDelivered],
  [Kinds.DELETE_MESSAGE_ARRAY, deleteListed],
  [Kinds.ALLOW_COMMUNICATION, allowCommunication],
  [Kinds.LEFT_UNTIL_ANSWER, takeWhatIsLeft],
]);

async function readInChat(event: ChatEvent): Promise<void> {
  const { envelope, chatId, account } = event;
  if (currentUserNumber() !== account) return;
  const { pushToken, syncPushToken } = envelope;
  if (syncPushToken && pushToken && typeof pushToken === "string") {
    const storing = dbService.addConvoPushIdByConvoId(chatId, pushToken, account);
    inBackground("Storing a push token", storing);
  }
  await CHAT_READERS.get(envelope.type)?.(event);
}

async function dispatch(event: ChatEvent): Promise<void> {
  const { envelope, from, chatId, account } = event;
  switch (envelope.type) {
    case Kinds.ADMIN_ACTION:
      return processAdminNotice(recordFrom(envelope.message).content, account, "live");
    case EMsgTypes.messageSeen:
      if (from === account && chatId) {
        const [upTo, callId] = [textFrom(envelope.lastCreated), textFrom(envelope.callId)];
        await inChatOrder(chatId, () => takeReadMark(chatId, upTo, account, callId));
        releaseServerCopy(envelope, account);
      }
      return;
    default:
      if (partnerFor(chatId, from, account)) await inChatOrder(chatId, () => readInChat(event));
      else writeLogToFile(`Dropped ${envelope.type}: its sender isn't in that chat`);
  }
}

/** Never rejects: what can't be handled stays on the server, and the next event is served. */
export async function chatConfigEventReceived(payload: unknown): Promise<void> {
  const envelope = checked(envelopeShape, payload);
  const from = envelope?.from || checked(idShape, recordFrom(envelope?.message).user);
  const account = currentUserNumber();
  if (!envelope || !from || !account) return;
  const taken = dispatch({ envelope, from, chatId: envelope.conversationId, account });
  await tolerate(`Taking in ${envelope.type}`, taken);
}

/** What a friend has done to the chat or the friendship as a whole. */
import { isRefused } from "@/api/errors";
import { logFailure, tolerate, writeLogToFile } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { dbService } from "@/db";
import { EFriendActionEventType } from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import { writtenAt } from "@/wire/time";
import { finishLater } from "../../arrivals/finishing";
import type { FromFriend, PairHandler } from "../../arrivals/fromFriend";
import type { Decoder } from "../../arrivals/incoming";
import { deleteCallLogByNumber } from "../../chats/callHistory";
import {
  applyErasure,
  processConversationDeletedMessage,
  showChatErasedToast,
} from "../../control/chats/erased";
import { deleteFriendOnEventReceived } from "../../control/friends/actions";
import { lockChatUponScreenshot } from "../../control/locks/chatLocks";
import { isKeptFrom } from "../../friends/kept";
import { getChangedFriend } from "../../friends/lookup";
import { assertSignedIn } from "../../friends/store";
import { messagingPorts } from "../../ports";
import { decodeNotice } from "../content/decoders";
import { isPoisoned } from "../poison";

/** Only acknowledged: the new key comes with the friend's record. */
export const processKeyChanged: PairHandler = async () => "done";

/**
 * Removes the contact. A refusal is final. Any other failure isn't, or the friend would stay a contact
 * for good.
 */
async function endFriendship({ message, friend, account }: FromFriend): Promise<void> {
  assertSignedIn(account);
  try {
    await deleteFriendOnEventReceived(friend, writtenAt(message));
  } catch (error) {
    if (!(isRefused(error) || isPoisoned(error))) throw error;
    logFailure("Removing a contact", error);
  }
  await dbService.markMessageKnown(message, account);
}

export const processConversationDeleted: PairHandler = async (incoming) => {
  const { message, chatId, friend, account, road } = incoming;
  // If the server still listed the chat when we connected, it has been taken up again since.
  const keepsChat = road !== "batch" || (globalState.chatIdsFromServer?.includes(chatId) ?? false);
  await processConversationDeletedMessage(message, friend, { account, keepsChat });
  if (message.content !== "true") return "done";
  return finishLater("Removing a contact", incoming, () => endFriendship(incoming));
};

/** The friend has wiped his phone by entering his PIN in reverse. */
export const processReversePin: PairHandler = async ({ message, chatId, friend, account }) => {
  const upTo = writtenAt(message);
  await deleteCallLogByNumber(friend.userNumber, upTo);
  await applyErasure(chatId, { upTo, isOthers: true }, account);
  showChatErasedToast(friend, account);
  return "done";
};

/** If the friend turns out to be among the contacts, his chat is no request any more. */
async function syncAddedFriend({ chatId, friend, account }: FromFriend): Promise<void> {
  const { isInMyContacts } = await getChangedFriend(friend.userNumber, account);
  if (!isInMyContacts) return;
  await dbService.updateConversationsbyId(chatId, { isSpam: false }, account);
}

export const processFriendAction: PairHandler = async (incoming) => {
  const { message, friend, account, road } = incoming;
  const { eventType, isTerminate } = recordFrom(message.content);
  if (eventType === EFriendActionEventType.removed && isTerminate) {
    writeLogToFile(`[terminate] received from ${friend.userNumber}`);
    const cutAt = writtenAt(message);
    if (!(await isKeptFrom(friend.userNumber, account, cutAt))) {
      await messagingPorts.deleteCallLogsOnTerminate(friend.userNumber, cutAt);
    }
  }
  // While connected, the friend's new record comes as an event of its own.
  if (road !== "batch") return "done";

  if (eventType === EFriendActionEventType.added) {
    await tolerate("Syncing a friend", syncAddedFriend(incoming));
  }
  return "done";
};

/** Following a link or a code has just changed who is whose contact. */
export const decodeInvitation: Decoder<FromFriend> = async (incoming) => {
  const fetched = getChangedFriend(incoming.friend.userNumber, incoming.account);
  await tolerate("Fetching who sent an invitation", fetched);
  return decodeNotice(incoming);
};

/** The lock is set before its notice is stored, since a notice that is known does nothing when it comes again. */
export const decodeCapture: Decoder<FromFriend> = async (incoming) => {
  const notice = await decodeNotice(incoming);
  if (notice !== "known" && !incoming.isOwnCopy) await lockChatUponScreenshot(incoming);
  return notice;
};

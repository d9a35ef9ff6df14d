/** What a friend has done to the chat or the friendship as a whole. */
import { inBackground, tolerate, writeLogToFile } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { dbService } from "@/db";
import { EFriendActionEventType } from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import { writtenAt } from "@/wire/time";
import { deleteCallLogByNumber } from "../../chats/callHistory";
import {
  applyErasure,
  processConversationDeletedMessage,
  showChatErasedToast,
} from "../../control/chats/erased";
import { deleteFriendOnEventReceived } from "../../control/friends/actions";
import { getFriendFromServer } from "../../friends/lookup";
import { messagingPorts } from "../../ports";
import { decodeNotice } from "../content/decoders";
import type { Decoder } from "../incoming";
import type { FromFriend, PairHandler } from "../pair/fromFriend";

/** Only acknowledged: the new key comes with the friend's record. */
export const processKeyChanged: PairHandler = async () => "done";

export const processConversationDeleted: PairHandler = async (incoming) => {
  const { message, chatId, friend, account, road } = incoming;
  if (message.content === "true") {
    const removal = deleteFriendOnEventReceived(friend, writtenAt(message));
    inBackground("Removing a contact", removal);
  }
  // A chat that the server still listed when we connected has been taken up again since.
  const keepsChat = road !== "batch" || (globalState.chatIdsFromServer?.includes(chatId) ?? false);
  await processConversationDeletedMessage(message, friend, { account, keepsChat });
  return "done";
};

/** The friend has wiped his phone by entering his PIN in reverse. */
export const processReversePin: PairHandler = async ({ message, chatId, friend, account }) => {
  const upTo = writtenAt(message);
  await deleteCallLogByNumber(friend.userNumber, upTo);
  await applyErasure(chatId, { upTo }, account);
  showChatErasedToast(friend);
  return "done";
};

/** His request is one no longer when he turns out to be among the contacts. */
async function syncAddedFriend({ chatId, friend, account }: FromFriend): Promise<void> {
  const { isInMyContacts } = await getFriendFromServer(friend.userNumber, account);
  if (!isInMyContacts) return;
  await dbService.updateConversationsbyId(chatId, { isSpam: false }, account);
}

export const processFriendAction: PairHandler = async (incoming) => {
  const { message, friend, road } = incoming;
  const { eventType, isTerminate } = recordFrom(message.content);
  if (eventType === EFriendActionEventType.removed && isTerminate) {
    writeLogToFile(`[terminate] received from ${friend.userNumber}`);
    await messagingPorts.deleteCallLogsOnTerminate(friend.userNumber, writtenAt(message));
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
  const fetched = getFriendFromServer(incoming.friend.userNumber, incoming.account);
  await tolerate("Fetching who sent an invitation", fetched);
  return decodeNotice(incoming);
};

import { apiService } from "@/api";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { mayShowChats } from "@/core/appLock";
import { createSharedRuns } from "@/core/async/serial";
import { logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { callState } from "@/core/state/calls";
import {
  chatInFront,
  isTapFollowed,
  latestEntry,
  watchChatInFront,
} from "@/core/state/chatInFront";
import { appStore, setCallBackButtonClicked } from "@/core/store";
import { dbService } from "@/db";
import { socketInitProcess } from "@/transport";
import { isOneToOne, partnerInChat } from "@/wire/chatId";
import { EPushSecret } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { memberFlagsFrom } from "@/wire/records/conversation";
import { getFriendFromNativeSettings } from "../../friends/lookup";
import { getAndAddConversation } from "../chats/fetched";
import { groupFieldsFrom } from "../chats/initialMerge";
import { controlPorts } from "../ports";

interface Tap {
  pushId: string | null;
  isWanted(): boolean;
}

interface Way extends Tap {
  target: Record<string, unknown>;
  account: string;
}

/** A notification goes as it is tapped, as a banner does. */
const WAY = { isFromBanner: true } as const;

/** Another may have been tapped since. */
const isLatest = ({ pushId }: Tap) => [null, pushId].includes(globalState.setPushId);

function forget(tap: Tap): void {
  if (isLatest(tap)) globalState.setPushId = null;
}

async function openPairChat(chatId: string, way: Way) {
  const { target, account, isWanted } = way;
  const partner = partnerInChat(chatId, account);
  if (!partner) return;
  const stored = () => dbService.getConversationsbyId(chatId, account);
  const [friend, known] = await Promise.all([getFriendFromNativeSettings(partner), stored()]);
  // The tap may be quicker than the connection that brings a new chat.
  const isNew = !memberFlagsFrom(target.isDeleted)[account] && !known;
  if (isNew && account === currentUserNumber()) await getAndAddConversation(chatId);
  const chat = known ?? (await stored());
  if (account !== currentUserNumber()) return;
  forget(way);
  const isInTheWay =
    globalState.currentRoute === Screens.DoNotCloseModal || chatInFront.get() === chatId;
  if (chat && !isInTheWay && isWanted()) await controlPorts.openQuickChat(chatId, friend, WAY);
}

async function openGroup(chatId: string, way: Way) {
  const { target, account, isWanted } = way;
  const isOver = () => chatInFront.get() === chatId || !isWanted();
  if (!isOver() && !(await dbService.getConversationsbyId(chatId, account))) {
    // The stored group of another account on this phone comes with that account's keys.
    if (target.isChatFor) return;
    await dbService.addConversation(groupFieldsFrom(target), false, account);
  }
  if (account !== currentUserNumber()) return;
  // Otherwise the next unlock would follow this tap again, as no screen opens that would clear it.
  if (isOver()) forget(way);
  else await controlPorts.openQuickGroupChat(chatId, WAY);
}

/** Opens the chat of a tapped notification, given its stored record or the server's. */
export async function getUserDetailsFromChat(
  target: Record<string, unknown>,
  tap: Tap = { pushId: globalState.setPushId, isWanted: watchChatInFront() },
): Promise<void> {
  const way = { ...tap, target, account: requireCurrentUser() };
  const chatId = textFrom(target.chatId);
  if (isOneToOne(chatId)) return openPairChat(chatId, way);
  const groupId = textFrom(target.groupId) || chatId;
  if (groupId) await openGroup(groupId, way);
}

/**
 * The chat that the notification names. Whoever writes into a chat chooses its push token, and could choose that of
 * another, so the token alone leads only where nothing else is said.
 */
async function findTarget(pushId: string, chatId: string): Promise<Record<string, unknown> | null> {
  const isCall = pushId.startsWith(EPushSecret.CALL);
  const stored = chatId
    ? await dbService.getConversationsbyId(chatId)
    : !isCall && (await dbService.getConvoByPushId(pushId));
  const target: Record<string, unknown> = stored || (await apiService.getPushInfo(pushId));
  return !chatId || target.chatId === chatId ? target : null;
}

async function follow(tap: Tap & { pushId: string }): Promise<void> {
  prefs.onNotificationOpenedApp.remove();
  try {
    const target = await findTarget(tap.pushId, globalState.tappedChatId);
    if (!target) return forget(tap);
    // The call itself comes with the connection.
    if (target.caller) {
      socketInitProcess();
      return;
    }
    // A running call goes on behind the chat.
    if (callState.get().isCallConnected) appStore.dispatch(setCallBackButtonClicked(true));
    await getUserDetailsFromChat(target, tap);
  } catch (error) {
    logFailure("Following a notification", error);
  } finally {
    if (isLatest(tap)) isTapFollowed.set(true);
  }
}

/** An unlock asks for it, and so does the tap, which a start may hear of later. */
const once = createSharedRuns<void>();

/** Follows the notification that opened the app. After a failure the next call tries again. */
export async function checkPushClicked(): Promise<void> {
  const pushId = globalState.setPushId;
  if (!pushId || !mayShowChats()) return;
  const { id, isWanted } = latestEntry();
  await once(`${currentUserNumber()}:${pushId}:${id}`, () => follow({ pushId, isWanted }));
}

import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { isConcealing, isHeldUp } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { onChatChange } from "@/core/chats/chatChanges";
import { logFailure, writeLogToFile } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { watchChatInFront } from "@/core/state/chatInFront";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { markRead } from "@/messaging/telling/readSync";
import { EGroupTypes } from "@/wire/enums";
import { type ChatDetails, toChatDetails } from "@/wire/records/conversation";
import {
  type FriendFields,
  type FriendProfile,
  friendProfileFrom,
  refusesFirstMessage,
} from "@/wire/records/friend";
import type { MessagePage, MessageRecord } from "@/wire/records/message";
import { showMainSpinner } from "../device/spinner";
import { servicePorts } from "../ports";
import { showFinancialModal } from "./caution";
import { adoptChatLooks, applyChatLooks, withNamedColors } from "./looks";
import type { ChatScreenParams, ChatSearch, GroupChatScreenParams } from "./routes";

/** A second tap within this time, on any chat, is taken for a slip of the finger. */
const DOUBLE_TAP_MS = 1000;
/** A finger that stays down for longer means no tap. */
const TOUCH_MS = 500;

interface FirstTap {
  /** Until it has led somewhere, a choice of another chat calls it off. */
  isWanted(): boolean;
  ledTo?: { chat: string; route: string };
}

/** Set until then. */
let latch: FirstTap | undefined;

function releaseLatch(): void {
  latch = undefined;
}

/** Whoever has left the chat again, or gone on from there to another page, means the next tap. */
const hasMovedOn = ({ chat, route }: { chat: string; route: string }) =>
  globalState.currentChat !== chat || globalState.currentRoute !== route;

function takeLatch(isWanted: () => boolean, isFromBanner = false): boolean {
  const isOver = (first: FirstTap) =>
    first.ledTo ? isFromBanner || hasMovedOn(first.ledTo) : !first.isWanted();
  const isHeld = latch !== undefined && !isOver(latch);
  if (isHeld || globalState.currentRoute === Screens.QuonCaution) return false;
  const taken = { isWanted };
  latch = taken;
  setTimeout(() => latch === taken && releaseLatch(), DOUBLE_TAP_MS);
  return true;
}

/**
 * Runs an opening, unless the app is concealing, or stopped at a page that mustn't be left: the chat would count as read, and
 * show nowhere. `mayShow` turns false when either begins, the account changes, or the person goes on to something else, while
 * the opening waits. A failure is logged and no more.
 */
export async function opening(what: string, open: (mayShow: () => boolean) => Promise<void>) {
  const isSameAccount = watchAccount();
  const isWanted = watchChatInFront();
  const mayShow = () => isSameAccount() && isWanted() && !isConcealing() && !isHeldUp();
  try {
    if (mayShow()) await open(mayShow);
  } catch (error) {
    releaseLatch();
    logFailure(what, error);
  }
}

function enter(chatId: string): void {
  servicePorts.hideBanner();
  globalState.currentChat = chatId;
}

/** For whoever has just shown the chat that was tapped. */
function noteWhereTapLed(chatId: string): void {
  if (latch) latch.ledTo = { chat: chatId, route: globalState.currentRoute };
}

/** The navigator reuses a screen of the same key, so this one always adds a screen. */
const freshKey = (chatId: string) => `chat${chatId}${getAccurateTime()}`;

function chatParams(
  chatId: string,
  otherUser: FriendProfile,
  loaded: Pick<ChatScreenParams, "written"> & {
    stored: ChatDetails | null;
    page: MessagePage;
    isInPartnersSpam: boolean;
  },
): ChatScreenParams {
  const me = currentUserNumber();
  const { stored, page, written, isInPartnersSpam } = loaded;
  const chat = toChatDetails(stored ?? { chatId, creator: me });
  const isSpam = { [otherUser.userNumber]: isInPartnersSpam, [me]: false };
  return {
    chatId,
    isGroup: false,
    chat: { ...chat, messages: page.data },
    conv: { chatId, creator: chat.creator, otherUser, isSpam },
    chatBackground: globalState.currentWallpaper,
    hasOlder: page.hasOlder,
    written,
    logTotalCount: page.callLogsCount,
    lastLogCreated: page.created,
    previousLogCreated: page.previousCreated,
    isFromMessageHome: false,
    isSpam: chat.isSpam,
    isFromSpam: false,
  };
}

/** The first page of the chat that a finger has touched, for as long as that may be a tap. */
let touched: { chatId: string; page: Promise<MessagePage>; isSameAccount(): boolean } | undefined;

/**
 * For a row of the chat list, as a finger touches it: by the time that it lifts, the database has answered. After a
 * change of the chat its opening asks anew.
 */
export function readTouched(chatId: string): void {
  const page = dbService.getConversationsFirstChunk(chatId);
  // If it wasn't a tap, nobody hears of a failure.
  page.catch(() => {});
  const read = { chatId, page, isSameAccount: watchAccount() };
  touched = read;
  function forget(): void {
    stop();
    clearTimeout(timer);
    if (touched === read) touched = undefined;
  }
  const stop = onChatChange(chatId, forget, { parts: ["messages"] });
  const timer = setTimeout(forget, TOUCH_MS);
}

function readFirstMessages(
  chatId: string,
  { isSearching, searchedData }: ChatSearch,
): Promise<MessagePage> {
  const hit = isSearching && searchedData?.messages[0];
  if (hit) return dbService.getMessagesAround(chatId, hit.time);
  if (touched?.chatId === chatId && touched.isSameAccount()) return touched.page;
  return dbService.getConversationsFirstChunk(chatId);
}

/** Only for whoever has neither added me nor answered: in a long chat it would hold up the first frame. */
async function readWritten(chatId: string, { imHisFriend }: FriendProfile, { data }: MessagePage) {
  const takesAny = imHisFriend || data.some(({ isMine }) => !isMine);
  return takesAny ? null : dbService.getMessagesDataForUnknownQuon(chatId);
}

/** Opens a one-to-one chat from what the database holds. */
export async function openChat(
  chatId: string,
  partner: FriendFields,
  { isSpam = false, isFromSpam = false } = {},
): Promise<void> {
  await opening("Opening a chat", async (mayShow) => {
    writeLogToFile("opening single chat");
    const given = friendProfileFrom(partner);
    markRead(chatId);
    const [friend, stored, page] = await Promise.all([
      dbService.getFriendByNumber(given.userNumber),
      dbService.getConversationsbyId(chatId),
      dbService.getConversationsFirstChunk(chatId),
    ]);
    const person = friend ? friendProfileFrom(friend) : given;
    const written = await readWritten(chatId, person, page);
    if (!mayShow()) return;

    applyChatLooks(stored);
    enter(chatId);
    const loaded = { stored, page, written, isInPartnersSpam: stored?.isInFriendsSpam ?? false };
    const params = chatParams(chatId, person, loaded);
    navigationEmit({
      type: "push",
      routeName: Screens.chat,
      key: `chat${chatId}`,
      params: { ...params, isSpam, isFromSpam },
    });
  });
  showMainSpinner(false);
}

/**
 * Marks a chat read that the list shows as unread. Any other looks for itself once it is seen: to write that nothing
 * was unread would hold up its first frame.
 */
function markListed(chatId: string): void {
  const hasDot = dbService.getLastMessageForChatInPreferences(chatId)?.dotBadge;
  if (hasDot || dbService.getChatCountInPreferences(chatId) > 0) markRead(chatId);
}

interface WayIn {
  /** A banner goes as it is tapped, so there is no second tap that it could be. */
  isFromBanner?: boolean;
}

export interface QuickChatOptions extends ChatSearch, WayIn {
  /** The partner is known to hold the chat as a request, whatever is stored. */
  isInPartnersSpam?: boolean;
  isFromMessageHome?: boolean;
}

/** Opens a one-to-one chat from its cached details: only its messages are read. */
export function openQuickChat(
  chatId: string,
  partner: FriendFields,
  { isInPartnersSpam = false, isFromBanner, ...forScreen }: QuickChatOptions = {},
): Promise<void> {
  return opening("Opening a quick chat", async (mayShow) => {
    if (!takeLatch(mayShow, isFromBanner)) return;
    const otherUser = friendProfileFrom(partner);
    const isNoteToSelf = otherUser.userNumber === currentUserNumber();
    const stored = dbService.getChatDetailsInPrefrences(chatId);
    if (refusesFirstMessage(otherUser) && !stored && !isNoteToSelf) {
      releaseLatch();
      return alertService.show(translateText("USER_MESSAGE_PRIVACY_ONLY_FRIENDS"), {
        noTitle: true,
        buttonText: translateText("CLOSE"),
      });
    }

    // The caution comes first, so that what arrives while it is read is on the first page.
    await showFinancialModal(otherUser.userNumber);
    const page = await readFirstMessages(chatId, forScreen);
    const written = await readWritten(chatId, otherUser, page);
    if (!mayShow()) return;

    adoptChatLooks(stored);
    enter(chatId);
    markListed(chatId);
    const params = chatParams(chatId, otherUser, {
      stored,
      page,
      written,
      isInPartnersSpam: isInPartnersSpam || (stored?.isInFriendsSpam ?? false),
    });
    navigationEmit({
      type: "push",
      routeName: Screens.chat,
      key: freshKey(chatId),
      params: { ...params, ...forScreen },
    });
    noteWhereTapLed(chatId);
  });
}

/** Somebody who has only asked to join sees an empty group. */
export function groupMessages({ data }: MessagePage): MessageRecord[] {
  return data.length === 1 && data[0]?.type === EGroupTypes.REQUEST_TO_JOIN_GROUP ? [] : data;
}

export function requireGroup(group: ChatDetails | null): ChatDetails {
  if (!group) throw new Error("The group isn't stored");
  return toChatDetails(group);
}

type GroupOpening = ChatSearch & WayIn & Pick<GroupChatScreenParams, "isFromInviteLink">;

export function openQuickGroupChat(
  chatId: string,
  { isFromBanner, ...forScreen }: GroupOpening = {},
): Promise<void> {
  return opening("Opening a quick group chat", async (mayShow) => {
    if (!takeLatch(mayShow, isFromBanner)) return;
    const cached = requireGroup(dbService.getChatDetailsInPrefrences(chatId));
    const groupDetail = await withNamedColors(cached);
    if (!mayShow()) return;
    await showFinancialModal();
    const page = await readFirstMessages(chatId, forScreen);
    if (!mayShow()) return;

    adoptChatLooks(groupDetail);
    enter(chatId);
    markListed(chatId);
    navigationEmit({
      type: "push",
      routeName: Screens.groupChat,
      key: freshKey(chatId),
      params: {
        ...forScreen,
        groupDetail,
        messages: groupMessages(page),
        hasOlder: page.hasOlder,
        chatBackground: globalState.currentWallpaper,
      },
    });
    noteWhereTapLed(chatId);
  });
}

/*
 * Applies the server's events about a chat to the account's stored data. A payload is first
 * checked for its shape and for a sender who belongs to the chat, then takes its turn in that
 * chat's order. There the handler for its type runs, and a type without one goes on to the
 * screens. The handlers share one record of the event, whose account and moment are fixed before
 * the wait. The server's copy is released after the handler is done, or at once for a dropped
 * event.
 */
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { bubbleTimerChannel, convoConfigChannel } from "@/core/channels";
import { writeLogToFile } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { dbService } from "@/db";
import { momentOfArrival } from "@/transport";
import { createChatID, partnerInChat } from "@/wire/chatId";
import { EConvoType } from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import { locksSetBy } from "@/wire/socket/chatLocks";
import { type ConvoConfigEvent, convoConfigEventShape } from "@/wire/socket/convoConfig";
import { checked } from "@/wire/socket/shapes";
import { inChatOrder } from "../../arrivals/order";
import { refreshCallLogs } from "../../chats/callHistory";
import { readServerChat } from "../../chats/serverChat";
import { mergeChatLocks } from "../../chats/storedLocks";
import { isKeptFrom } from "../../friends/kept";
import { applyBlockUponSsToConversation, sendMyScreenshotLocksToFriend } from "../locks/chatLocks";
import { releaseServerCopy } from "../serverCopy";
import { applyErasure, stampOf, unlessGone } from "./erased";
import { addFetched, fetchChat, storeChat } from "./fetched";
import { addRequest } from "./requests";
import { timerFrom } from "./timers";

/** An event about a chat of `account`, sent by one of that chat's members. */
interface ChatEvent {
  event: ConvoConfigEvent;
  chatId: string;
  from: string;
  account: string;
  moment: number;
}

async function addAnnounced({ chatId, account, moment }: ChatEvent): Promise<void> {
  const chat = await fetchChat(chatId, account);
  // It may have been erased here meanwhile.
  const unless = chat && (await unlessGone(moment, chatId, account));
  // Without a result from `unlessGone` nothing is added, so a chat erased during the fetch doesn't
  // come back.
  if (unless) await addFetched(chat, account, unless);
}

/** The record is the server's own, with what this account has set, whoever opens the chat. */
async function create({ event, chatId, from, account, moment }: ChatEvent): Promise<void> {
  const chat = readServerChat(event.conversation, account);
  if (!chat) return;
  // A chat marked as spam becomes a request and gets neither the check for an erasure nor the
  // exchange of locks below.
  if (chat.fields.isSpam) return addRequest(chat, account, moment);
  const unless = await unlessGone(moment, chatId, account);
  if (!unless) return;

  await storeChat(chat, account, unless);
  // Locks are sent only for a chat that the partner opened, and only if the account is still the
  // current one after the writes above.
  if (from === account || account !== currentUserNumber()) return;
  await sendMyScreenshotLocksToFriend(chatId, chat.partner, { said: chat.fields });
  await applyBlockUponSsToConversation(chatId, chat.partner);
}

/**
 * Gives false when the sender's erasure is kept from the account, so that `wipeAfterReversePin`
 * then spares the call log too.
 */
async function erase({ event, chatId, from, account }: ChatEvent): Promise<boolean> {
  const upTo = stampOf(event);
  if (await isKeptFrom(from, account, upTo)) return false;
  await applyErasure(chatId, { upTo, isOthers: from !== account }, account);
  return true;
}

async function wipeAfterReversePin(wipe: ChatEvent): Promise<void> {
  const { event, from, account } = wipe;
  // The account's own event ends here, before `erase` can touch the chat.
  if (from === account || !(await erase(wipe))) return;
  await dbService.deleteCalllogsByNumber(from, account, stampOf(event));
  await refreshCallLogs();
}

async function deleteForMe({ event, chatId, from, account }: ChatEvent): Promise<void> {
  // Only the account itself can delete a chat for itself: the same event from the partner does
  // nothing.
  if (from !== account || !event.to) return;
  const { keptOutUpTo: seenUpTo, had } = event;
  const erasure = { upTo: stampOf(event), seenUpTo, had, madeElsewhere: true };
  await applyErasure(chatId, erasure, account);
}

/** This event is all that the locked-out person gets: no message announces a lock-out after a screenshot. */
async function updateLocks({ event, chatId, from, account }: ChatEvent): Promise<void> {
  // The second argument is the member other than the sender: the account if the partner sent this,
  // the partner if the account did.
  const locks = locksSetBy(from, partnerInChat(chatId, from) ?? account, {
    enableChatLockObj: event.enableChatLock,
    chatLockedForObj: event.chatLockedFor,
    blockUponSsForObj: event.blockUponSsFor,
  });
  await mergeChatLocks(chatId, locks, account);
  // `mergeChatLocks` has already reset the account's own request if the account has an entry,
  // locked or not. This covers whoever else has been let in again; an entry that locks another
  // member resets nothing here.
  for (const [member, isLocked] of Object.entries(locks.chatLockedForObj)) {
    if (!isLocked) await dbService.resetSsUnblockRequestFor(chatId, member, account);
  }
  emitLocalEvent(convoConfigChannel, event);
}

/** The partner hears of this lock by a message. Only the account's other devices need the event. */
async function updateOfflineLock({ event, chatId, from, account }: ChatEvent): Promise<void> {
  if (from !== account) return;
  const isLocked = event.type === EConvoType.OFFLINELOCK;
  const chat = await dbService.getConversationsbyId(chatId, account);
  // Looked at after the read, since the account may change meanwhile and the write below isn't
  // told which account it is for.
  if (!chat || account !== currentUserNumber()) return;
  await dbService.updateConversationOfflineLock(chatId, isLocked, isLocked ? account : "");
}

/** Of what the two have set, on whichever device, the server says what was chosen last. */
async function updateTimer({ event, chatId, account }: ChatEvent): Promise<void> {
  const seconds = timerFrom(event.conversation?.bubbleMessageTimer);
  // Compared with undefined, so that a timer of 0 isn't mistaken for a missing one.
  if (seconds === undefined || !(await dbService.getConversationsbyId(chatId, account))) return;
  await dbService.updateConversationBubbleSetting(chatId, seconds, account);
  emitLocalEvent(bubbleTimerChannel(chatId), seconds);
}

async function passToScreens({ event }: ChatEvent): Promise<void> {
  emitLocalEvent(convoConfigChannel, event);
}

/**
 * A type left out here isn't lost: `passToScreens` takes it. Of these handlers, only `updateLocks`
 * also passes the whole event on to the screens.
 */
const HANDLERS = new Map<string, (event: ChatEvent) => Promise<unknown>>([
  [EConvoType.CREATE, create],
  [EConvoType.FETCH_ALL_CHATS, addAnnounced],
  [EConvoType.DELETEFOREVEYONE, erase],
  [EConvoType.DELETE_FOR_ME, deleteForMe],
  [EConvoType.REVERSE_PIN_TRGIGGERED, wipeAfterReversePin],
  [EConvoType.UPDATE_CHAT_LOCK, updateLocks],
  [EConvoType.OFFLINELOCK, updateOfflineLock],
  [EConvoType.OFFLINEUNLOCK, updateOfflineLock],
  [EConvoType.UPDATE_BUBBLE_TIMER, updateTimer],
]);

function admit(payload: unknown, account: string): ChatEvent | null {
  const event = checked(convoConfigEventShape, payload);
  // A device change wipes the account, so it counts only as the server's own event of that name.
  if (!event?.from || event.type === EConvoType.DEVICE_CHANGED) return null;
  const { from } = event;
  // The chat named in the conversation goes before the one named in the event. With neither, it is
  // the chat of the account and the sender.
  const chatId = event.conversation?.chatId ?? event.chatId ?? createChatID(account, from);
  const partner = partnerInChat(chatId, account);
  const isFromMember = partner !== undefined && (from === partner || from === account);
  return isFromMember ? { event, chatId, from, account, moment: momentOfArrival() } : null;
}

export async function processConversationListner(payload: unknown): Promise<void> {
  const account = requireCurrentUser();
  const admitted = admit(payload, account);
  if (!admitted) {
    writeLogToFile("Dropped a conversation event");
    return releaseServerCopy(recordFrom(payload), account);
  }

  const { event, chatId } = admitted;
  await inChatOrder(chatId, async () => {
    // The account may have changed while the event waited its turn. Then nothing is applied and
    // the server's copy isn't released.
    if (account !== currentUserNumber()) return;
    await (HANDLERS.get(event.type) ?? passToScreens)(admitted);
    // Has to stay behind the awaited handler: if that one throws, this isn't reached and the copy
    // isn't released for an event that wasn't applied.
    releaseServerCopy(event, account);
  });
}

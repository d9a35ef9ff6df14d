import { requireCurrentUser } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { locksUnder } from "@/db/screenshots/policy";
import { socketService } from "@/transport";
import { EConvoType, EGroupEvents, EScoketEvents } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { numberFrom, textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import {
  type ChatDetails,
  type ConversationInput,
  conversationChanges,
} from "@/wire/records/conversation";
import { locksSetBy } from "@/wire/socket/chatLocks";
import { isAccepted } from "@/wire/socket/replies";
import { groupEngine } from "../engines";
import { markSent } from "../outbox/handOver";
import { inChatOrder } from "../receive/turns";

const MINUTE_MS = 60_000;

type Chat<Field extends keyof ChatDetails> = Pick<ChatDetails, "chatId" | Field>;
type Setting = Chat<never> & Partial<ChatDetails>;

const LOCK_EVENTS = new Set<unknown>([EConvoType.OFFLINELOCK, EConvoType.OFFLINEUNLOCK]);
const MUTE_EVENTS = new Set<unknown>([EConvoType.MUTE, EConvoType.UNMUTE]);

interface TimerChoice extends Chat<"bubbleMessageTimer"> {
  /** Devices that were apart don't tell the server in the order in which they chose. */
  timerChosenAt?: string;
}

/** Only the changed setting travels: a stored chat also holds drafts, themes and mutes. */
function emitSetting(type: EConvoType, to: string, conversation: Setting | TimerChoice): void {
  const event = { type, conversation, from: requireCurrentUser(), to };
  socketService.emitSocketEvent(EScoketEvents.convoConfig, event);
}

async function repeatLocks({ chatId, to, ...maps }: Record<string, unknown>): Promise<void> {
  const account = requireCurrentUser();
  const partner = textFrom(to);
  const { chatLockedForObj } = locksSetBy(account, partner, {
    chatLockedForObj: maps.chatLockedFor,
  });
  await inChatOrder(textFrom(chatId), async () => {
    const chat = await dbService.getConversationsbyId(textFrom(chatId), account);
    if (!chat) return;
    // The settings may have changed since, on another device too.
    const settings = await dbService.getScreenshotSettings(account);
    const locks = { ...locksUnder(settings, partner, account), chatLockedForObj };
    await dbService.updateConversationChatLockOnSS(chat.chatId, locks, account);
  });
}

/** To be called once the server has it. Zero minutes unmute. */
export async function storeMute(chatId: string, minutes: number, account: string): Promise<void> {
  const mutedAt = minutes ? String(Math.floor(getAccurateTime())) : "";
  const status = { isMuted: minutes > 0, mutedAt, mutedDuration: minutes };
  // Just after connecting, the server's list of chats would undo it.
  await inChatOrder(chatId, () => dbService.updateConversationMuteStatus(chatId, status, account));
}

/** A notice has a row of its own, and whoever waited to mark it may have been killed since. */
async function markNoticeSent({ message }: Record<string, unknown>): Promise<void> {
  const account = requireCurrentUser();
  const { conversationId, created } = recordFrom(message);
  const key = {
    conversationId: textFrom(conversationId),
    created: textFrom(created),
    user: account,
  };
  const row = await dbService.getMessagebyCreated(key, account);
  if (row?.isMine && !row.isMsgSent) await markSent(key, account);
}

/**
 * A connection begins with the server's list of chats, which undoes what was set while offline. Which
 * timer holds is the server's to tell: another may have been chosen since.
 */
export async function processReplayedEvent(eventName: string, data: unknown): Promise<void> {
  if (eventName === EGroupEvents.GROUP_CONFIG) {
    return groupEngine.tell("Following a group's change", (groups) =>
      groups.followAcceptedRequest(data),
    );
  }
  if (eventName === EScoketEvents.chatConfig) return markNoticeSent(recordFrom(data));
  const { type, conversation, from, chatId: mutedChat, muteFor } = recordFrom(data);
  if (eventName !== EScoketEvents.convoConfig) return;
  // Whoever waited for the server's answer may have been killed since.
  if (MUTE_EVENTS.has(type)) {
    return storeMute(textFrom(mutedChat), numberFrom(muteFor), requireCurrentUser());
  }
  if (type === EConvoType.UPDATE_CHAT_LOCK) return repeatLocks(recordFrom(data));
  if (!LOCK_EVENTS.has(type)) return;
  const { chatId = "", ...setting } = conversationChanges(recordFrom(conversation));
  const account = textFrom(from);
  await inChatOrder(chatId, async () => {
    if (!(await dbService.getConversationsbyId(chatId, account))) return;
    await dbService.updateConversationsbyId(chatId, setting, account);
  });
}

export function emitBubbleMessageTimerEvent(
  choice: TimerChoice,
  friend: { userNumber: string },
): void {
  emitSetting(EConvoType.UPDATE_BUBBLE_TIMER, friend.userNumber, choice);
}

export function emitOfflineLockEvent({ chatId }: Chat<never>, to: string, locked: boolean): void {
  emitSetting(locked ? EConvoType.OFFLINELOCK : EConvoType.OFFLINEUNLOCK, to, {
    chatId,
    offlineLocked: locked,
    offlineLockedBy: locked ? requireCurrentUser() : "",
  });
}

/** Resolves once the server has it. */
export async function emitMuteDataToServer(
  type: typeof EConvoType.MUTE | typeof EConvoType.UNMUTE,
  muteFor: number,
  chatId: string,
  chosenAt?: number,
): Promise<void> {
  const reply = await socketService.emitAndWait(EScoketEvents.convoConfig, {
    type,
    chatId,
    muteFor,
    chosenAt,
  });
  if (!isAccepted(reply)) throw new ExpectedError("The server refused to change the mute");
}

/** Says again that a chat is muted. One that was ended or begun elsewhere since holds. */
export function repeatMute({
  chatId,
  mutedAt,
  mutedDuration: muteFor,
}: Chat<"mutedAt" | "mutedDuration">): void {
  const mute = { type: EConvoType.MUTE, chatId, muteFor, chosenAt: Number(mutedAt) };
  socketService.emitSocketEvent(EScoketEvents.convoConfig, mute);
}

/** By the clock: a stored mute stays on its chat until the next connection settles it. */
export function isMuteOn({ mutedAt, mutedDuration }: ConversationInput): boolean {
  const start = numberFrom(mutedAt);
  const minutes = numberFrom(mutedDuration);
  return start > 0 && (!minutes || getAccurateTime() <= start + minutes * MINUTE_MS);
}

/** A copy with its mute settled. One that has run out is ended on the server too. */
export function processMutedConversations<Record extends ConversationInput>(chat: Record): Record {
  if (!numberFrom(chat.mutedAt) || !numberFrom(chat.mutedDuration)) return { ...chat };
  if (isMuteOn(chat)) return { ...chat, isMuted: true };

  // One that another device has begun since goes on.
  const end = numberFrom(chat.mutedAt) + numberFrom(chat.mutedDuration) * MINUTE_MS;
  const told = emitMuteDataToServer(EConvoType.UNMUTE, 0, String(chat.chatId), end);
  inBackground("Ending a mute", told);
  return { ...chat, mutedAt: "", mutedDuration: 0, isMuted: false };
}

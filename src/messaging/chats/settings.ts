/** Passes on what was set for a chat: its mute, timer, offline lock, and the voice and the saving of what is sent. */
import { requireCurrentUser } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import type { MuteStatus } from "@/db/conversations/settings";
import { socketService } from "@/transport";
import { EConvoType, EScoketEvents } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { numberFrom } from "@/wire/fields";
import type { ChatDetails, ConversationInput } from "@/wire/records/conversation";
import { isAccepted } from "@/wire/socket/replies";
import { inChatOrder } from "../arrivals/order";
import { commitAndSync, noteIfLatestChoice } from "../telling/ownDevices";
import { isMuteOn, MINUTE_MS } from "./muted";

type Chat<Field extends keyof ChatDetails> = Pick<ChatDetails, "chatId" | Field>;
type Setting = Chat<never> & Partial<ChatDetails>;

// Devices that were apart don't tell the server in the order in which they chose.
interface TimerChoice extends Chat<"bubbleMessageTimer"> {
  timerChosenAt?: string;
}
interface LockChoice extends Chat<never> {
  lockChosenAt?: string;
}

/** Only the changed setting travels: a stored chat also holds drafts, themes and mutes. */
function emitSetting(
  type: EConvoType,
  to: string,
  conversation: Setting | TimerChoice | LockChoice,
): void {
  const event = { type, conversation, from: requireCurrentUser(), to };
  socketService.emitSocketEvent(EScoketEvents.convoConfig, event);
}

/** If two devices choose a mute, the later choice holds, whichever is heard of last. */
export async function settleMute(
  chatId: string,
  status: MuteStatus,
  { chosenAt, account }: { chosenAt: string; account: string },
): Promise<void> {
  // Takes its turn in the chat: just after connecting, the server's list of chats would undo the mute.
  await inChatOrder(chatId, async () => {
    if (!(await noteIfLatestChoice({ type: "mute", chatId }, { chosenAt }, account))) return;
    await dbService.updateConversationMuteStatus(chatId, status, account);
  });
}

/** To be called once the server has it. Zero minutes unmute. */
export async function storeMute(
  chatId: string,
  minutes: number,
  choice: { chosenAt: string; account: string },
): Promise<void> {
  const mutedAt = minutes ? String(Math.floor(getAccurateTime())) : "";
  await settleMute(chatId, { isMuted: minutes > 0, mutedAt, mutedDuration: minutes }, choice);
}

/** The voice of the account's notes to the chat, on all of its devices. */
export async function chooseVoiceFilter(voiceFilter: string, chatId: string): Promise<void> {
  const change = { type: "voiceFilter", chatId, voiceFilter };
  await commitAndSync(() => dbService.saveVoiceFilter(voiceFilter, chatId), change);
}

/** Whether the others may save what any of the account's devices sends them in the chat. */
export async function chooseAllowDownload(isAllowed: boolean, chatId: string): Promise<void> {
  const change = { type: "allowDownload", chatId, isAllowed: String(isAllowed) };
  await commitAndSync(() => dbService.saveSavingChoice(isAllowed, chatId), change);
}

export function emitBubbleMessageTimerEvent(
  choice: TimerChoice,
  friend: { userNumber: string },
): void {
  emitSetting(EConvoType.UPDATE_BUBBLE_TIMER, friend.userNumber, choice);
}

export function emitOfflineLockEvent(choice: LockChoice, to: string, locked: boolean): void {
  emitSetting(locked ? EConvoType.OFFLINELOCK : EConvoType.OFFLINEUNLOCK, to, {
    ...choice,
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

/** Tells the server again that a chat is muted. A mute that was ended or begun elsewhere since holds. */
export function repeatMute({
  chatId,
  mutedAt,
  mutedDuration: muteFor,
}: Chat<"mutedAt" | "mutedDuration">): void {
  const mute = { type: EConvoType.MUTE, chatId, muteFor, chosenAt: Number(mutedAt) };
  socketService.emitSocketEvent(EScoketEvents.convoConfig, mute);
}

/** A copy with its mute settled. One that has run out is ended on the server too. */
export function processMutedConversations<Record extends ConversationInput>(chat: Record): Record {
  if (!numberFrom(chat.mutedAt) || !numberFrom(chat.mutedDuration)) return { ...chat };
  if (isMuteOn(chat)) return { ...chat, isMuted: true };

  // The server ends only the mute that has run out: another device may have begun a new one since.
  const end = numberFrom(chat.mutedAt) + numberFrom(chat.mutedDuration) * MINUTE_MS;
  const told = emitMuteDataToServer(EConvoType.UNMUTE, 0, String(chat.chatId), end);
  inBackground("Ending a mute", told);
  return { ...chat, mutedAt: "", mutedDuration: 0, isMuted: false };
}

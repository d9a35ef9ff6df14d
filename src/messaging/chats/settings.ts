/** Passes on what was set for a chat: its mute, timer, offline lock, and the voice and the saving of what is sent. */
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import type { MuteStatus } from "@/db/conversations/settings";
import { commitAndTell, socketService } from "@/transport";
import { EConvoType, EScoketEvents } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { numberFrom } from "@/wire/fields";
import { isOn } from "@/wire/json";
import type { ChatDetails, ConversationInput } from "@/wire/records/conversation";
import { isAccepted } from "@/wire/socket/replies";
import { MINUTE_MS, muteBegun } from "@/wire/time";
import { inChatOrder } from "../arrivals/order";
import {
  commitAndSync,
  emitSyncUserSettings,
  noteIfLatestChoice,
  openTelling,
} from "../telling/ownDevices";
import { isMuteOn } from "./muted";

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
  const begunAt = muteBegun(Number(choice.chosenAt), minutes, getAccurateTime());
  const mutedAt = minutes ? String(begunAt) : "";
  await settleMute(chatId, { isMuted: minutes > 0, mutedAt, mutedDuration: minutes }, choice);
}

const voiceChange = (voiceFilter: string, chatId: string) => ({
  type: "voiceFilter",
  chatId,
  voiceFilter,
});

const savingChange = (isAllowed: boolean, chatId: string) => ({
  type: "allowDownload",
  chatId,
  isAllowed: String(isAllowed),
});

/** The voice of the account's notes to the chat, on all of its devices. */
export async function chooseVoiceFilter(voiceFilter: string, chatId: string): Promise<void> {
  const change = voiceChange(voiceFilter, chatId);
  await commitAndSync(() => dbService.saveVoiceFilter(voiceFilter, chatId), change);
}

/** Whether the others may save what any of the account's devices sends them in the chat. */
export async function chooseAllowDownload(isAllowed: boolean, chatId: string): Promise<void> {
  const change = savingChange(isAllowed, chatId);
  await commitAndSync(() => dbService.saveSavingChoice(isAllowed, chatId), change);
}

/** Stand for the dates of what earlier releases have stored without one: any choice with a date is later. */
const UNDATED = 1_000_000;
const OF_PHONE = 3;

export const isUndated = (chosenAt: string) => Number(chosenAt) <= OF_PHONE * UNDATED;

/** Tells the account's other devices of the voice and the saving in all of its chats. */
export async function tellProtections(): Promise<void> {
  const account = requireCurrentUser();
  const tell = await openTelling();
  // The phone's hold against a linked device's. Of two linked ones, all devices have to take the same one's.
  const isLinked = prefs.IS_LINKED_DEVICE.of(account).get();
  const undated = UNDATED * (isLinked ? 1 + Math.random() : OF_PHONE);
  const stored = await dbService.getProtections(account);
  const choices = stored.map(({ type, chatId, value, chosenAt }) => ({
    change:
      type === "voiceFilter" ? voiceChange(value, chatId) : savingChange(!isOn(value), chatId),
    chosenAt: chosenAt || Math.floor(undated),
  }));
  if (choices.length === 0) return;
  const noteAll = () =>
    Promise.all(
      choices.map(({ change, chosenAt }) =>
        noteIfLatestChoice(change, { chosenAt: String(chosenAt) }, account),
      ),
    );
  await commitAndTell(noteAll, () => {
    // As if chosen just before: who has heard of the choice itself keeps what he has, since a newer one may be on its way.
    for (const { change, chosenAt } of choices) tell({ ...change, chosenAt: String(chosenAt - 1) });
  });
}

/**
 * Earlier releases kept these to the device, and lost what they heard of another's. So each device tells its own and asks
 * for theirs, at the first start of a release that knows better.
 */
export async function exchangeProtections(): Promise<void> {
  const account = requireCurrentUser();
  const told = prefs.areProtectionsTold.of(account);
  if (told.get()) return;
  await dbService.takeOverSavingChoices();
  await tellProtections();
  await emitSyncUserSettings({ type: "protectionsAsked" });
  if (account === currentUserNumber()) await told.save(true);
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

/** Brings a stored chat in line with the server's record of it. All who ask the server for a chat use this. */

import { writeLogToFile } from "@/core/debugLog";
import { dbService } from "@/db";
import { EConvoType } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import {
  type ConversationRecord,
  conversationChanges,
  type MemberFlags,
} from "@/wire/records/conversation";
import type { LockMaps } from "@/wire/socket/chatLocks";
import { isMuteOn } from "./muted";
import type { ServerChat } from "./serverChat";
import { processMutedConversations, repeatMute } from "./settings";
import { mergeChatLocks } from "./storedLocks";

type Fields = Partial<ConversationRecord>;
type FieldName = keyof ConversationRecord;
type LockMap = "enableChatLock" | "chatLockedFor" | "blockUponSsFor";

/** A stored chat keeps these as they are. All else that the server tells is taken over. */
const KEPT: readonly FieldName[] = [
  "chatId",
  "chatContainIDs",
  "users",
  "creator",
  "isDeleted",
  "isFriends",
  // `newLocks` takes what is new in these maps.
  "enableChatLock",
  "chatLockedFor",
  "blockUponSsFor",
];

export function differences(
  stored: ConversationRecord,
  wanted: Fields,
  names: readonly FieldName[],
): Fields {
  const differing = names.filter(
    (name) =>
      wanted[name] !== undefined && JSON.stringify(wanted[name]) !== JSON.stringify(stored[name]),
  );
  return conversationChanges(Object.fromEntries(differing.map((name) => [name, wanted[name]])));
}

/** The changes, with the end of a mute that has run out, which may be the only one. */
export function withMuteSettled(stored: ConversationRecord, changes: Fields): Fields {
  const chat = { ...stored, ...changes };
  const settled = processMutedConversations(chat);
  return { ...changes, ...differences(chat, settled, ["isMuted", "mutedAt", "mutedDuration"]) };
}

/** Whether the server has yet to hear of the screenshot that has locked the account out here. */
async function isLockedUntold(
  { chatId, chatLockedFor }: ConversationRecord,
  account: string,
): Promise<boolean> {
  if (!chatLockedFor[account]) return false;
  const unsent = (await dbService.getPendingMessagesByGroupId(chatId)) ?? [];
  return unsent.some(({ type }) => hasTrait(type, "capture"));
}

/** The server's chat as it is to stand here, with a mute that may be this phone's. */
function wantedFrom(
  fields: Fields,
  stored: ConversationRecord,
  { mutedAt, mutedDuration }: Fields,
): Fields {
  const { offlineLockedBy = "" } = fields;
  return {
    ...fields,
    mutedAt,
    mutedDuration,
    isMuted: isMuteOn({ mutedAt, mutedDuration }),
    // The server knows neither what was written here without a line nor what was erased here.
    updated: stored.updated || fields.updated,
    offlineLockedBy,
    offlineLocked: offlineLockedBy !== "",
  };
}

/** The server's entries that are new, and that nobody has changed here since the chat was `asked` for. */
function newLocks(fields: Fields, stored: ConversationRecord, asked: ConversationRecord): LockMaps {
  const newEntries = (map: LockMap): MemberFlags => {
    const [here, before] = [stored[map], asked[map]];
    const entries = Object.entries(fields[map] ?? {}).filter(
      ([member, flag]) => here[member] === before[member] && here[member] !== flag,
    );
    return Object.fromEntries(entries);
  };
  return {
    enableChatLockObj: newEntries("enableChatLock"),
    chatLockedForObj: newEntries("chatLockedFor"),
    blockUponSsForObj: newEntries("blockUponSsFor"),
  };
}

/** What is settled by each event that tells of a choice. */
const SETTLED = new Map<string, readonly FieldName[]>([
  [EConvoType.UPDATE_BUBBLE_TIMER, ["bubbleMessageTimer"]],
  [EConvoType.OFFLINELOCK, ["offlineLocked", "offlineLockedBy"]],
  [EConvoType.OFFLINEUNLOCK, ["offlineLocked", "offlineLockedBy"]],
]);

/**
 * What was chosen here behind a text that still waits, so that the server can't know it. Nobody can take over the
 * partner's lock, so that one counts.
 */
async function heldBack(
  stored: ConversationRecord,
  { bubbleMessageTimer = 0, offlineLockedBy = "" }: Fields,
  account: string,
): Promise<readonly FieldName[]> {
  const lockedBy = stored.offlineLocked ? stored.offlineLockedBy : "";
  const isSameLock = lockedBy === offlineLockedBy;
  if (isSameLock && stored.bubbleMessageTimer === bubbleMessageTimer) return [];
  const held = await dbService.getHeldSettings(stored.chatId, account);
  const names = held.flatMap((type) => SETTLED.get(type) ?? []);
  const isPartnersLock = !["", account].includes(offlineLockedBy);
  return isPartnersLock ? names.filter((name) => name === "bubbleMessageTimer") : names;
}

/**
 * Brings a stored chat in line with what the server says of it. `asked` is a copy of the chat from
 * when the server was asked: what was set here since then is newer and stays.
 */
export async function updateChat(
  stored: ConversationRecord,
  { chatId, fields }: ServerChat,
  account: string,
  asked = { ...stored },
): Promise<void> {
  writeLogToFile("Updating existing chat");
  const keepsLock = await isLockedUntold(stored, account);
  const kept = [...KEPT, ...(await heldBack(stored, fields, account))];
  // Both people began the chat, the partner first, and the server has kept no mute of a chat that it didn't know.
  const wasUnknown = asked.created !== fields.created && asked.creator !== fields.creator;
  const keepsMute = wasUnknown && isMuteOn(stored) && !isMuteOn(fields);
  if (keepsMute) repeatMute(stored);

  const wanted = wantedFrom(fields, stored, keepsMute ? stored : fields);
  const names = Object.keys(wanted) as FieldName[];
  const taken = names.filter((name) => !kept.includes(name) && stored[name] === asked[name]);
  const changes = withMuteSettled(stored, differences(stored, wanted, taken));
  const locks = newLocks(fields, stored, asked);
  if (keepsLock) delete locks.chatLockedForObj[account];
  const hasNewLocks = Object.values(locks).some((map) => Object.keys(map).length > 0);
  await Promise.all([
    Object.keys(changes).length > 0 && dbService.updateConversationsbyId(chatId, changes, account),
    hasNewLocks && mergeChatLocks(chatId, locks, account),
  ]);
}

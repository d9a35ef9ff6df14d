/** What two devices of one account must have alike. */
import { callIdIn } from "@/db/messages/callMessages";
import { isOneToOne } from "@/wire/chatId";
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { writtenAt } from "@/wire/time";
import type { Hands } from "./hands";

type Fields = Record<string, unknown>;

/** What may differ, and why. */
const OWN = new Set([
  // Rows are numbered by each device as it stores them.
  "id",
  "logId",
  // A message stands where it was written on the device that wrote it, elsewhere where it left.
  "time",
  "updated",
  "showDayChangeBanner",
  // Only the device that wrote a message has it as its own work.
  "myOwnSyncMessage",
  "isMediaUploaded",
  "isLastMessageSent",
  // A quote is looked up as it is drawn; these fields only have it drawn again.
  "isRepliedMessageDeleted",
  "isRepliedMessageEdited",
  "isRepliedBubbleMessageSeen",
  "forceCalculateMessageHeightFlag",
  // Each may have begun the chat by itself.
  "creator",
  "created",
  "dateModified",
  "isConnected",
  // This flag only repeats the screenshot settings, which are compared.
  "ssBlockEnabled",
  // One that was made while apart holds from the next connection on.
  "pushId",
]);

/**
 * In a group each device starts the clock of a disappearing message when the message is seen there.
 * And each device marks a message as delivered by the members that it knows of.
 */
const BY_DEVICE = { bubbleMessageAddedTime: "", isBubbleMsgSeen: false, deliveredTime: null };

/** Also one that is an id in somebody else's name. */
const MOMENT = /^\d{13}(\.5)?$/;
const SLACK_MS = 60_000;

/** Devices that heard of a thing together still noted it one after the other. */
function isAlike(one: unknown, other: unknown): boolean {
  if (MOMENT.test(String(one)) && MOMENT.test(String(other))) {
    return Math.abs(Number(one) - Number(other)) < SLACK_MS;
  }
  return JSON.stringify(one) === JSON.stringify(other);
}

/** Lists and flags in any order; a flag that is off may be missing. */
function plain(value: unknown): unknown {
  if (Array.isArray(value)) return value.toSorted();
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(
    Object.entries(value)
      .filter(([, it]) => it)
      .map(([name, it]) => [name, plain(it)])
      .toSorted(),
  );
}

function common(record: object): Fields {
  const fields = Object.entries(record).filter(([name]) => !OWN.has(name));
  return Object.fromEntries(fields.map(([name, value]) => [name, plain(value)]));
}

const UNSURE: Fields = {};

/** Each device notes a call at a time of its own, and knows it by its id. */
function nameOf({ conversationId, user, created, type, content }: MessageRecord): string {
  const id = hasTrait(type, "call") ? callIdIn(recordFrom(content)) : created;
  return `message ${conversationId} ${user} ${id} ${type}`;
}

function contentOf({ type, content }: MessageRecord): unknown {
  if (!hasTrait(type, "call")) return content;
  const { callType, missed } = recordFrom(content);
  return { callType, missed };
}

/** What a device holds, by a name for each thing that is shown, so that a difference says where it is. */
export async function holdingsOf(
  { dbService, corvelService, userNumber }: Hands,
  apart: ReadonlySet<string>,
): Promise<Record<string, Fields>> {
  const held: Record<string, Fields> = {};
  const chats = (await dbService.getAllConversations()) ?? [];
  for (const chat of chats) {
    const { chatId } = chat;
    held[`chat ${chatId}`] = {
      ...common(chat),
      // Who lifted a lock is noted only on devices that heard of it at once.
      offlineLockedBy: chat.offlineLocked && chat.offlineLockedBy,
      // A limit that has ended is noted only on devices that knew of it.
      leftUntilAnswer: chat.leftUntilAnswer || "Infinity",
    };
    const preview = dbService.getLastMessageForChatInPreferences(chatId);
    if (!apart.has(chatId))
      held[`preview ${chatId}`] = {
        name: !hasTrait(preview?.type ?? "", "call") && `at ${preview?.created}`,
        type: preview?.type,
        user: preview?.user,
        dot: preview?.dotBadge,
      };
    const erasures = await dbService.getErasuresOf(chatId, userNumber);
    const erasedUpTo = Math.max(0, ...erasures.map(({ upTo }) => upTo));
    for (const row of await dbService.getMessagebyChatId(chatId)) {
      // Nothing tells a device that was away of a message that came and went.
      if (row.isMsgDeleted) continue;
      // A reaction has a row only while it is the preview, which depends on what came before it.
      if (row.type === EMsgTypes.reaction) continue;
      // When both people lock at once, each device turns down whichever it hears of second.
      if (row.type === EMsgTypes.offlineLock) continue;
      // A notice that waited to be sent while the chat was erased elsewhere stays where it was written.
      if (hasTrait(row.type, "setting") && writtenAt(row) <= erasedUpTo) continue;
      // No chat draws an invitation, and a device that hears of it once it was answered elsewhere keeps none.
      if (row.type === EGroupTypes.REQUEST_TO_JOIN_GROUP) continue;
      // Who was invited by whom is shown only on devices that heard of it at once.
      if (row.type === EGroupTypes.ADD_USER && row.metaData.receiver !== row.user) continue;
      // What was on its way to a group as its author left on his other device counts as refused here,
      // even if the group has it and the answer was lost.
      const isRefused = row.isMine && !row.isMsgSent && !row.isMessageDelivered;
      // In a group, each device has a clock of its own for what disappears. One without a line tells nobody that it has run out.
      const mayHaveRunOut = row.duration > 0 && writtenAt(row) + row.duration * 1000 < Date.now();
      if (!isOneToOne(chatId) && (isRefused || mayHaveRunOut)) {
        held[nameOf(row)] = UNSURE;
        continue;
      }
      held[nameOf(row)] = {
        ...common(isOneToOne(chatId) ? row : { ...row, ...BY_DEVICE }),
        // Of a message from somebody else, each notes when it came there.
        ...(!row.isMine && { deliveredTime: null }),
        content: contentOf(row),
        // Only the device that sent it knows when the answer came.
        sentTime: row.type !== "text" || row.sentTime !== null,
        // The partner's devices report one after the other, and either report may come first. A notice
        // shows no mark.
        lastDelivered: row.type === "text" && row.lastDelivered !== null,
      };
    }
  }
  for (const friend of await dbService.getMyFriends()) {
    held[`person ${friend.userNumber}`] = common(friend);
  }
  for (const call of await dbService.getAllCallLogs()) {
    // No list shows its reader his own name, and only devices that were in the call note it.
    const ownName = call.caller === userNumber ? "callerName" : "receiverName";
    held[`call ${call.id}`] = common({ ...call, [ownName]: "" });
  }
  const order = (await dbService.getConversations()).map(({ chatId }) => chatId);
  held.screenshots = common((await dbService.getScreenshotSettings()) ?? {});
  const { userName } = corvelService.get();
  held.account = { userName };
  held.list = { ...(apart.size === 0 && { order }), missed: await dbService.getLogCount() };
  return held;
}

/** One line for each difference. */
export function differencesOf(
  one: Record<string, Fields>,
  other: Record<string, Fields>,
): string[] {
  return [...new Set([...Object.keys(one), ...Object.keys(other)])].flatMap((thing) => {
    const [here, there] = [one[thing], other[thing]];
    if (here === UNSURE || there === UNSURE) return [];
    if (!here || !there) {
      const what = JSON.stringify((here ?? there)?.content);
      return [`${thing} is only on the ${here ? "phone" : "laptop"}: ${what}`];
    }
    const fields = [...new Set([...Object.keys(here), ...Object.keys(there)])].filter(
      (name) => !isAlike(here[name], there[name]),
    );
    const said = fields.map(
      (name) => `${name} ${JSON.stringify(here[name])} / ${JSON.stringify(there[name])}`,
    );
    return said.length > 0 ? [`${thing}: ${said.join(", ")}`] : [];
  });
}

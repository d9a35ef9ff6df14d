/**
 * Erasures that reach a group. The server says whether an admin made one: without his word, only
 * the sender's own messages go.
 */
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { whenChatsMayShow } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import type { Erasure } from "@/db/messages/delete/erasures";
import type { Incoming, MessageHandler } from "@/messaging/arrivals/incoming";
import { clearUpAfter } from "@/messaging/chats/clearUp";
import {
  eraseHereToo,
  idsShape,
  leaveTombstones,
  outcomeIfMissing,
} from "@/messaging/receive/effects/changes";
import { EGroupTypes } from "@/wire/enums";
import { userNumberFrom } from "@/wire/fields";
import { parseJson } from "@/wire/json";
import { OWN_MESSAGES, WHOLE_GROUP } from "@/wire/socket/groups";
import { checked } from "@/wire/socket/shapes";
import { writtenAt } from "@/wire/time";
import { storeBanners } from "../record/banners";
import { deleteGroup, isListedByServer, nameOf } from "../record/groups";
import { asGroupMessage } from "./items";

interface Extent {
  upTo: number;
  account: string;
}

/** Erases what one member wrote in a group, and gives how many messages went. */
export async function eraseWrittenBy(
  member: string,
  groupId: string,
  extent: Extent & { onlySent?: boolean },
): Promise<number> {
  const deleted = await dbService.deleteParticipantMessagesByGroupId(member, groupId, extent);
  await clearUpAfter(deleted, { chatId: groupId, account: extent.account });
  return deleted.length;
}

async function eraseWhole(
  groupId: string,
  { account, ...erasure }: Erasure & { account: string },
): Promise<boolean> {
  const outcome = await dbService.eraseChatUpTo(groupId, { ...erasure, keepsChat: true }, account);
  return outcome !== "repeated";
}

/** The admins whose notice is still open: one who erases without end mustn't pile them up. */
const named = new Set<string>();

/** A person who had the chat open as the app locked finds it empty, and learns why after the unlock. */
async function sayWhoErased(admin: string, chatId: string): Promise<void> {
  const isSameAccount = watchAccount();
  const name = await nameOf(admin);
  await whenChatsMayShow();
  const isSeen = () => globalState.currentChat === chatId && isSameAccount();
  if (!isSeen() || named.has(admin)) return;
  named.add(admin);
  alertService.show(translateText("ADMIN_ERASED_MESSAGES", name), {
    // A tap beside the notice stays in the chat, for a person who is about to write.
    onPress: () => isSeen() && navigationEmit({ type: "poptotop" }),
    onClose: () => named.delete(admin),
  });
}

async function obeyWhole({ message, chatId, account, isOwnCopy }: Incoming, upTo: number) {
  const wasNew = await eraseWhole(chatId, { upTo, account });
  const isSeen = globalState.currentChat === chatId && account === currentUserNumber();
  if (wasNew && isSeen && !isOwnCopy) {
    inBackground("Naming an admin", sayWhoErased(message.user, chatId));
  }
}

async function obeyOwn({ message, chatId, account }: Incoming, upTo: number): Promise<void> {
  const { user, created, time } = message;
  const count = await eraseWrittenBy(user, chatId, { upTo, account });
  if (count === 0 || user === account) return;
  const type = EGroupTypes.ERASED_GROUP_CONVERSATION;
  await storeBanners([{ type, chatId, user, receiver: account, created, time }], account);
}

/** A stamp that hasn't come yet counts as now. */
function stampOf({ message }: Incoming): number {
  const { upTo } = asGroupMessage(message);
  return Math.min(upTo ?? writtenAt(message), getAccurateTime());
}

/** A list of ids, or the name of what goes. Either may be encoded once more than need be. */
function erasedBy({ content }: Incoming["message"]): unknown {
  const once = parseJson(content) ?? content;
  return typeof once === "string" ? (parseJson(once) ?? once) : once;
}

/** Whose messages a list names. Two people's may have one id. */
const authorOf = (message: Incoming["message"]) =>
  userNumberFrom(asGroupMessage(message).author) || undefined;

export const eraseForEveryone: MessageHandler = async (incoming) => {
  const { message, account } = incoming;
  const { isByAdmin } = asGroupMessage(message);
  const erased = erasedBy(message);
  const ids = checked(idsShape, erased);
  if (ids) {
    const author = isByAdmin ? authorOf(message) : message.user;
    await leaveTombstones(incoming, message.user, ids, author);
  } else if (erased === OWN_MESSAGES || message.type === OWN_MESSAGES) {
    const ifMissing = outcomeIfMissing(account);
    await obeyOwn(incoming, stampOf(incoming));
    return ifMissing;
  } else if (erased === WHOLE_GROUP && (isByAdmin || message.user === account)) {
    await obeyWhole(incoming, stampOf(incoming));
  }
  return "done";
};

/** Only the account's own other devices say this. */
export const eraseForMe: MessageHandler = async (incoming) => {
  const { message, chatId, account, isOwnCopy } = incoming;
  if (!isOwnCopy) return "done";
  const erased = erasedBy(message);
  const ids = checked(idsShape, erased);
  const extent = { upTo: stampOf(incoming), account };
  if (ids) {
    await eraseHereToo(incoming, ids, authorOf(message));
  } else if (erased === WHOLE_GROUP) {
    const { keptOutUpTo: seenUpTo, had } = asGroupMessage(message);
    await eraseWhole(chatId, { ...extent, seenUpTo, had, madeElsewhere: true });
  } else if (erased === OWN_MESSAGES) {
    const ifMissing = outcomeIfMissing(account);
    // Unsent messages stay: otherwise nobody would ever get them.
    await eraseWrittenBy(account, chatId, { ...extent, onlySent: true });
    return ifMissing;
  }
  return "done";
};

/** The list of groups at the connection's start is newer than a message that waited. */
function hasComeBack({ chatId, road, isOwnCopy }: Incoming): boolean {
  return isOwnCopy && road === "batch" && isListedByServer(chatId);
}

/** Whoever has deleted a group on another device, and come back to it, finds it here without its past. */
export const endGroup: MessageHandler = async (incoming) => {
  const { message, chatId, account } = incoming;
  if (hasComeBack(incoming)) await eraseWhole(chatId, { upTo: stampOf(incoming), account });
  else await deleteGroup(chatId, { from: message.user });
  return "done";
};

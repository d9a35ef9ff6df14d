/*
 * Asks whether chosen media should go for oneself or for everyone, and erases them accordingly.
 * `erasingIn` hides the difference between a chat of two and a group: it tells which messages may
 * go for everyone and supplies the two ways to erase. `eraseMedia` asks, splits the messages by
 * that right, and sends each part through `inLots`. Nothing is erased before the last question has
 * been answered.
 */
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { groupActions } from "@/groups/actions";
import { groupStanding } from "@/groups/standing";
import {
  deleteChatOptionsActionSheet,
  ECHATDELETEOPTS,
  reachesPartner,
} from "@/services/menus/erasing";
import { isOneToOne } from "@/wire/chatId";
import { type MessageRecord, mediaPathsOf } from "@/wire/records/message";
import { deleteMessageForMe, deleteMessagesForEveryone } from "../../message/erasing";

type Messages = readonly MessageRecord[];

/** The server refuses a longer list, and by then all have gone here. */
const MOST_AT_ONCE = 1000;

/**
 * One lot after the other: 2500 messages go as 1000, 1000 and 500. If a lot fails, the later ones
 * are not tried, while the earlier ones stay erased. An empty list calls nothing.
 */
async function inLots(messages: Messages, erase: (lot: Messages) => Promise<unknown>) {
  for (let at = 0; at < messages.length; at += MOST_AT_ONCE) {
    await erase(messages.slice(at, at + MOST_AT_ONCE));
  }
}

interface Erasing {
  /** The messages that may be erased for everyone; the others go from one's own devices alone. */
  forEveryone: Messages;
  eraseForMe(messages: Messages): Promise<unknown>;
  eraseForEveryone(messages: Messages): Promise<unknown>;
}

async function erasingIn(chatId: string, messages: Messages): Promise<Erasing> {
  const me = currentUserNumber();
  if (isOneToOne(chatId)) {
    return {
      forEveryone: reachesPartner(chatId) ? messages : [],
      eraseForMe: (all) => deleteMessageForMe({ chatId, me }, all),
      eraseForEveryone: (all) => deleteMessagesForEveryone({ chatId, me }, all),
    };
  }
  const group = await dbService.getConversationsbyId(chatId, me);
  const standing = group && groupStanding(group, me);
  // An admin may erase every message for everyone, a member just their own. For a group that isn't
  // found, or with another standing, no message qualifies.
  const mayErase = (message: MessageRecord) =>
    standing === "admin" || (standing === "member" && message.isMine);
  return {
    forEveryone: messages.filter(mayErase),
    eraseForMe: (all) => groupActions.eraseForMe(chatId, all),
    eraseForEveryone: (all) => groupActions.eraseForEveryone(chatId, all),
  };
}

/** Asks for whom, and erases. Tells whether it did. */
export async function eraseMedia(chatId: string, messages: Messages): Promise<boolean> {
  const { forEveryone, eraseForMe, eraseForEveryone } = await erasingIn(chatId, messages);
  // An album is one message, and goes as a whole.
  const count = messages.flatMap(mediaPathsOf).length;
  // Counts pictures, so a single album of three asks about 3.
  const question = translateText(count > 1 ? "ASK_ERASE_MEDIA" : "ASK_ERASE_MESSAGE", count);
  const choice = await deleteChatOptionsActionSheet(question, forEveryone.length === 0);
  if (choice === ECHATDELETEOPTS.CANCEL) return false;
  if (choice === ECHATDELETEOPTS.ERASE_FOR_ME) {
    await inLots(messages, eraseForMe);
    return true;
  }
  // Compared as objects, which works because `forEveryone` holds the very records of `messages`.
  const erasable = new Set(forEveryone);
  const others = messages.filter((message) => !erasable.has(message));
  if (others.length > 0) {
    const message = translateText("GROUP_ERASE_MIXED_MEDIA_WARNING");
    // A refusal here returns before either part has been touched.
    if (!(await alertService.ask({ title: "Yarvo", message, style: "destructive" }))) return false;
    await inLots(others, eraseForMe);
  }
  await inLots(forEveryone, eraseForEveryone);
  return true;
}

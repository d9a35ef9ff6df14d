import { clearVoiceDraftInPreference, UNSENT, UNSENT_WORDS } from "@/core/chats/drafts";
import { prefs } from "@/core/prefs";
import { removePrefsOfChat, storedPrefs } from "@/core/prefs/owners";
import { getAccurateTime } from "@/core/time/clock";
import { numberFrom } from "@/wire/fields";
import { isUserNumber } from "@/wire/numbers";
import { isPlausible } from "@/wire/time";
import { readRows } from "../engine/execute";
import { forgetConversation } from "./cache";

/** Which words and recordings wait in the chat to be sent. */
const unsentIn = (chatId: string, account: string) =>
  UNSENT.filter((name) => {
    const { value, texts, path } = prefs[name].of(chatId, account).get();
    return Boolean(value || texts || path);
  });

export const hasUnsent = (chatId: string, account: string) => unsentIn(chatId, account).length > 0;

/** Those last changed after that moment. A date to come is from a clock that was wrong, and says nothing. */
function writtenSince(moment: number, chatId: string, account: string) {
  const now = getAccurateTime();
  return unsentIn(chatId, account).filter((name) => {
    const at = numberFrom(prefs[name].of(chatId, account).get().changedAt);
    return at > moment && isPlausible(at, now);
  });
}

/** Whatever waits to be sent, unless it was changed after `upTo`. A chat that stays keeps all else. */
export async function forgetUnsent(
  chatId: string,
  account: string,
  upTo = Number.POSITIVE_INFINITY,
): Promise<void> {
  const spared = writtenSince(upTo, chatId, account);
  const recordingsGone =
    !spared.includes("voiceDraft") && clearVoiceDraftInPreference(chatId, account);
  for (const name of UNSENT_WORDS) {
    if (!spared.includes(name)) prefs[name].of(chatId, account).erase();
  }
  await recordingsGone;
}

/**
 * All that a chat has outside the database: its cached record, preview, count and drafts. For an erasure `upTo` a
 * moment, newer drafts stay. True if there are any.
 */
export async function forgetChat(
  chatId: string,
  account: string,
  upTo = Number.POSITIVE_INFINITY,
): Promise<boolean> {
  forgetConversation(chatId, account);
  const newer = writtenSince(upTo, chatId, account);
  // The recording goes first, since only the draft knows its files.
  const recordingsGone =
    !newer.includes("voiceDraft") && clearVoiceDraftInPreference(chatId, account);
  removePrefsOfChat(chatId, account, newer);
  await recordingsGone;
  return newer.length > 0;
}

/** A first message may never have been sent. */
function chatsWithDrafts(account: string): string[] {
  return UNSENT.flatMap(storedPrefs.claimsOf).flatMap(({ chat, account: owner }) =>
    chat && owner === account ? chat : [],
  );
}

/** Forgets what the accounts here share for a chat that none of them has any more. */
export async function forgetSharedPrefsOfLostChats(): Promise<void> {
  const chats = await readRows<{ chatId: string }>("SELECT DISTINCT chatId FROM conversations");
  const known = new Set(chats.map(({ chatId }) => chatId));
  // Such a switch may also be set for a whole account, whose number then stands for the chat.
  const lost = storedPrefs
    .sharedClaims()
    .filter(({ chat = "" }) => !known.has(chat) && !isUserNumber(chat));
  storedPrefs.remove(lost.map(({ key }) => key));
}

/** All chats of the account, also those of which only messages or a draft are left. */
export async function chatIdsOf(account: string): Promise<string[]> {
  const chats = await readRows<{ chatId: string }>(
    `SELECT chatId FROM conversations WHERE isChatFor = ?
     UNION SELECT conversationId FROM messages WHERE isMessageFor = ?`,
    [account, account],
  );
  return [...new Set([...chats.map(({ chatId }) => chatId), ...chatsWithDrafts(account)])];
}

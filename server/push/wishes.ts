/** What a person wants to be told of. */
import { isOneToOne, partnerInChat } from "@/wire/chatId";
import { typesWith } from "@/wire/messageTypes";
import { wantsToHearOfMessages } from "@/wire/wishes";
import { inStretches, type Steps } from "../steps";
import type { Store } from "../store";
import type { DeviceRef } from "../store/devices";
import { MINUTE } from "../time";

interface Mutable {
  mutedAt: number | null;
  mutedMinutes: number | null;
}

const CONTENT = typesWith("content");

function isMuted({ mutedAt, mutedMinutes }: Mutable): boolean {
  return mutedAt !== null && (!mutedMinutes || Date.now() <= mutedAt + mutedMinutes * MINUTE);
}

export function wantsToHearOf(store: Store, account: string) {
  const { accounts, contacts, conversations, groups } = store;
  if (!wantsToHearOfMessages(accounts.get(account).profile)) return () => false;
  return (chatId: string): boolean => {
    const inPair = conversations.member(chatId, account);
    const own = inPair ?? groups.member(chatId, account);
    // A request waits in silence. A link makes its sender a contact, and accepts nothing for the owner.
    const isRequest =
      inPair?.isSpam && !contacts.between(account, partnerInChat(chatId, account) ?? "").isFriend;
    return !isRequest && !(own && isMuted(own));
  };
}

/** Names the newest message that waits for a phone and is worth a word; empty when there is none. */
export function* newsFor(store: Store, phone: DeviceRef): Steps<string> {
  const isWanted = wantsToHearOf(store, phone.account);
  // Newest first, since thousands of chats may wait, and each takes a look at its settings.
  const news = store.news
    .waitingFor(phone, CONTENT)
    .sort((one, other) => other.newest - one.newest);
  // The news of pairs and of groups count apart.
  let [inPairs, inGroups] = [0, 0];
  yield* inStretches(news, ({ chatId, newest }) => {
    const isPair = isOneToOne(chatId);
    if ((isPair ? inPairs : inGroups) > 0 || !isWanted(chatId)) return;
    if (isPair) inPairs = newest;
    else inGroups = newest;
  });
  return inPairs || inGroups ? `${inPairs}.${inGroups}` : "";
}

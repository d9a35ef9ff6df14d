/** What a person wants to be told of. */
import { typesWith } from "@/wire/messageTypes";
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

export function wantsToHearOf({ accounts, conversations, groups }: Store, account: string) {
  const { enableMessageNotification } = accounts.get(account).profile;
  return (chatId: string): boolean => {
    const own =
      conversations.member(chatId, account) ??
      groups.membersOf(chatId).find((member) => member.account === account);
    return enableMessageNotification && !(own && isMuted(own));
  };
}

/** Names the newest message that waits for a phone and is worth a word; empty when there is none. */
export function newsFor(store: Store, phone: DeviceRef): string {
  const isWanted = wantsToHearOf(store, phone.account);
  const newestIn = (chats: { chatId: string; newest: number }[]) =>
    Math.max(0, ...chats.filter(({ chatId }) => isWanted(chatId)).map(({ newest }) => newest));
  const newest = [
    newestIn(store.inbox.chatsWaiting(phone, CONTENT)),
    newestIn(store.groupPosts.chatsWaiting(phone, CONTENT)),
  ];
  return newest.some((position) => position > 0) ? newest.join(".") : "";
}

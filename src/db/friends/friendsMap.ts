/*
 * Keeps each account's friends in memory, without their small pictures, so that lists needn't go
 * to the table each time. The first `loadedFriends`, or one with `reload`, reads all rows, merges
 * them into the map, drops entries that have no row and starts loading the pictures; later calls
 * answer from the map. The pictures for the top of the chat list can be loaded ahead of that.
 */
import { createSharedRuns } from "@/core/async/serial";
import { inBackground } from "@/core/debugLog";
import { partnerInChat } from "@/wire/chatId";
import { type FriendFields, type FriendRecord, friendFrom } from "@/wire/records/friend";
import { getFirstConversations } from "../conversations/chatList";
import { FIRST_CHATS } from "../conversations/order";
import { createAccountMemory, currentAccount } from "../engine/account";
import { readRows } from "../engine/execute";
import { loadPictures } from "../profiles/pictures";
import { columnsOf } from "../schema/catalogue";

/**
 * `isLoaded` is kept apart from the map, which may hold single friends before the whole list has
 * been read.
 */
const memory = createAccountMemory(() => ({
  friends: new Map<string, FriendRecord>(),
  isLoaded: false,
}));

const COLUMNS_IN_MEMORY = columnsOf("friends").filter((column) => column !== "thumbBase64");
const READ_ALL = `SELECT ${COLUMNS_IN_MEMORY.join(", ")} FROM friends WHERE friendOf = ?`;

/** By padded number. Entries change in place, so whoever holds one sees a new key at once. */
export function friendsInMemory(account: string): Map<string, FriendRecord> {
  return memory.of(account).friends;
}

export function holdFriend(friends: Map<string, FriendRecord>, row: FriendFields): string {
  const friend = friendFrom({ ...row, thumbBase64: undefined });
  const { userNumber } = friend;
  // Assigns into the entry already there instead of replacing it, or holders of the old object
  // would keep an outdated key.
  friends.set(userNumber, Object.assign(friends.get(userNumber) ?? {}, friend));
  return userNumber;
}

export function forgetFriends(account: string): void {
  memory.forget(account);
}

export async function getAllMyFriendsAndStoreInMemory(account = currentAccount()): Promise<null> {
  const state = memory.of(account);
  const rows = await readRows(READ_ALL, [account]);
  const stored = new Set(rows.map((row) => holdFriend(state.friends, row)));
  for (const number of state.friends.keys()) if (!stored.has(number)) state.friends.delete(number);
  state.isLoaded = true;
  // Not awaited: the list is usable before its pictures are there.
  inBackground("Reading all pictures", loadPictures(account, [...stored]));
  return null;
}

export async function loadedFriends(account: string, reload = false): Promise<FriendRecord[]> {
  if (reload || !memory.of(account).isLoaded) await getAllMyFriendsAndStoreInMemory(account);
  // The array is new and may be sorted freely, but its entries are the map's own.
  return [...friendsInMemory(account).values()];
}

const once = createSharedRuns<void>();

/** Of the people on top of the chat list, for its first drawing. The others' come with the whole list of friends. */
export function loadPicturesOfChats(): Promise<void> {
  const account = currentAccount();
  return once(account, async () => {
    const chats = (await getFirstConversations(account)).slice(0, FIRST_CHATS);
    // A chat for which no partner is found adds nothing to the list.
    const partners = chats.flatMap(({ chatId }) => partnerInChat(chatId, account) ?? []);
    await loadPictures(account, partners);
  });
}

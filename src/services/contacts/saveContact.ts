/** A contact is stored, and its person told, only once the server has accepted the change. */
import { apiService } from "@/api";
import { refusalText } from "@/api/refusalText";
import { sendUntilDecided } from "@/api/undecided";
import { requireCurrentUser } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import {
  changeContact,
  type FriendUpdate,
  notASpam,
  updateFriends,
} from "@/messaging/control/friends/actions";
import { checkFriendAndSave } from "@/messaging/friends/lookup";
import { assertSignedIn } from "@/messaging/friends/store";
import { joinFriendsRoom } from "@/messaging/friends/userActions";
import { createChatID } from "@/wire/chatId";
import { EFriendActionEventType } from "@/wire/enums";
import { type FriendProfile, friendProfileFrom } from "@/wire/records/friend";
import { explainFailure } from "./failures";

/** `data` is the sentence to show. */
export type Refused = { status: "ERROR"; data: string };
/**
 * `data` is a profile or a sentence depending on `status`, so check `status` before using it.
 */
export type SaveOutcome = { status: "OK"; data: FriendProfile } | Refused;

export const refused = (data: string): Refused => ({ status: "ERROR", data });

export interface AddFriendRequest {
  friendYarvoNumber: string;
  friendName: string;
}

/** The server's half of `saveContact`. */
export async function addFriend(request: AddFriendRequest): Promise<{ status: "OK" } | Refused> {
  const { friendYarvoNumber: friendNumber, friendName } = request;
  try {
    const reply = await sendUntilDecided(() => apiService.addFriend({ friendNumber, friendName }));
    // A refusal can come back as a reply as well as an exception. Both end as `Refused`, so
    // callers need to look at the status.
    if (reply.status !== "ok") return refused(refusalText(reply.data));
    joinFriendsRoom(friendNumber);
    return { status: "OK" };
  } catch (error) {
    return refused(explainFailure("Adding a contact", error));
  }
}

/** Writes nothing but `change`, so that a key renewed meanwhile stays. Chats and calls follow. */
export async function storeContact(
  change: Pick<FriendProfile, "userNumber" | "userName" | "isInMyContacts"> & {
    /**
     * Adding and renaming leave this out, so the mark is not part of their change. Removal passes
     * false.
     */
    isFavorite?: boolean;
  },
  update: FriendUpdate,
  account: string,
  skipRefresh = false,
): Promise<FriendProfile> {
  const friend = await updateFriends(change, update, { account, skipRefresh });
  // The account may have changed during the write, and the call below names no account, so this
  // check has to stay between the two.
  assertSignedIn(account);
  const renamed = apiService.updateFriendName(friend.userNumber, friend.userName);
  // Not awaited: the contact counts as stored whether or not the call records follow.
  inBackground("Renaming a contact in the call records", renamed);
  return friendProfileFrom(friend);
}

/**
 * A chat that is missing here is treated like one not marked as spam: the server alone is told.
 * Only a chat marked as spam on this phone goes through `notASpam`.
 */
async function acceptRequestFrom(userNumber: string, account: string): Promise<void> {
  const chatId = createChatID(account, userNumber);
  const chat = await dbService.getConversationsbyId(chatId, account);
  assertSignedIn(account);
  // A request may wait on the server that hasn't reached this phone yet.
  if (!chat?.isSpam) return inBackground("Accepting a request", apiService.updateSpam(chatId));
  await notASpam(chatId, userNumber);
}

async function addContact(userNumber: string, userName: string, account: string) {
  assertSignedIn(account);
  const added = await addFriend({ friendYarvoNumber: userNumber, friendName: userName });
  // A refusal is handed back as it is, before `storeContact` can write anything.
  if (added.status !== "OK") return added;
  const eventType = EFriendActionEventType.added;
  const contact = { userNumber, userName, isInMyContacts: true };
  const update = { action: eventType, data: { eventType } };
  // `as const` keeps the status a literal, so that `saveContact` can tell this result from a
  // refusal.
  return { status: "OK" as const, data: await storeContact(contact, update, account) };
}

/** Makes somebody a contact under `userName`, which also accepts a request of theirs. */
export async function saveContact(userNumber: string, userName: string): Promise<SaveOutcome> {
  try {
    // Read inside the `try`, so that a missing account also comes back as a refusal instead of a
    // rejection. The same value is then passed to every step, which ties the whole save to the
    // account that began it.
    const account = requireCurrentUser();
    await checkFriendAndSave(userNumber);
    const saved = await dbService.changeFriend(userNumber, account, () =>
      addContact(userNumber, userName, account),
    );
    // Comes after the save, so a refused contact leaves the person's request waiting.
    if (saved.status === "OK") await acceptRequestFrom(userNumber, account);
    return saved;
  } catch (error) {
    return refused(explainFailure("Saving a contact", error));
  }
}

/**
 * Hands `changeContact` the server call and the local write as two separate functions, and turns
 * an error from either into a refusal with a sentence to show.
 */
export async function renameContact(userNumber: string, userName: string): Promise<SaveOutcome> {
  try {
    const account = requireCurrentUser();
    const data = { chatId: createChatID(account, userNumber) };
    const update = { action: EFriendActionEventType.editName, data };
    // The flag is written along with the name, so renaming also marks the stored record as a
    // contact.
    const contact = { userNumber, userName, isInMyContacts: true };
    const friend = await changeContact(userNumber, account, {
      send: () => apiService.updateFriend({ Number: userNumber, Name: userName }),
      store: () => storeContact(contact, update, account),
    });
    return { status: "OK", data: friend };
  } catch (error) {
    return refused(explainFailure("Renaming a contact", error));
  }
}

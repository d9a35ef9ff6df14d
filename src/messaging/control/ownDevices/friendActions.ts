/** What another device of the account has done to a contact. */

import { apiService } from "@/api";
import { isNobody, isRefused } from "@/api/errors";
import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import { createChatID } from "@/wire/chatId";
import { EFriendActionEventType } from "@/wire/enums";
import { userNumberFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { formatNumber, isUserNumber } from "@/wire/numbers";
import type { FriendRecord } from "@/wire/records/friend";
import { filledIn } from "../../friends/changes";
import { checkIfFriends, getChangedFriend } from "../../friends/lookup";
import { renewSecret } from "../../friends/store";
import { notASpam } from "../friends/actions";
import { storeBlock } from "../friends/blocking";
import { controlPorts } from "../ports";
import type { OwnChange } from "./ownChange";

async function addContact(userNumber: string, userName: unknown, account: string) {
  controlPorts.resetSearchBlockStatus();
  await renameContact(userNumber, userName, account);
  await renewSecret(userNumber, account);
  controlPorts.showMainSpinner(false);
}

async function acceptRequest(userNumber: string, account: string) {
  const chatId = createChatID(account, userNumber);
  if (await dbService.getConversationsbyId(chatId, account)) await notASpam(chatId, userNumber);
  else inBackground("Accepting a request on the server", apiService.updateSpam(chatId));
}

async function removeContact(userNumber: string, account: string, isOthers: boolean) {
  const userName = formatNumber(userNumber);
  const stranger = { userNumber, userName, isInMyContacts: false, isFavorite: false };
  await dbService.updateFriend(stranger, null, { account, isOthers });
}

async function renameContact(userNumber: string, userName: unknown, account: string) {
  const contact = { userNumber, isInMyContacts: true, ...filledIn({ userName }) };
  await dbService.updateFriend(contact, null, { account });
}

/** Whether the server's record still shows the action. It knows of each before the other devices hear. */
const STANDS = new Map<unknown, (friend: FriendRecord, userName: unknown) => boolean>([
  [EFriendActionEventType.block, ({ isBlockedByMe }) => isBlockedByMe],
  [EFriendActionEventType.unblock, ({ isBlockedByMe }) => !isBlockedByMe],
  [EFriendActionEventType.added, ({ isInMyContacts }) => isInMyContacts],
  [EFriendActionEventType.removed, ({ isInMyContacts }) => !isInMyContacts],
  [EFriendActionEventType.editName, ({ userName }, given) => userName === given],
]);

/**
 * Whether the action no longer holds. The event may have waited for days, on the server or on the
 * device that sent it.
 */
async function isOverruled(
  { eventType, whatsMyName }: Record<string, unknown>,
  userNumber: string,
  account: string,
): Promise<boolean> {
  const stands = STANDS.get(eventType);
  if (!stands) return false;
  try {
    return !stands(await getChangedFriend(userNumber, account), whatsMyName);
  } catch (error) {
    if (isRefused(error)) return false;
    throw error;
  }
}

export const repeatFriendAction: OwnChange = async ({ message }, account) => {
  const action = recordFrom(recordFrom(message).content);
  const { eventType, whatsMyName, userNumber: named } = action;
  const userNumber = userNumberFrom(named);
  if (!isUserNumber(userNumber) || userNumber === account) return;
  const stored = await dbService.getFriendByNumber(userNumber, account);
  // The server's answer changes this very record, and would make a new contact look like one that is known.
  const wasContact = stored?.isInMyContacts;
  if (await isOverruled(action, userNumber, account)) return;
  try {
    if (!stored) await checkIfFriends(userNumber);
  } catch (error) {
    // He has closed his account since, and this device knows nothing of him that could change.
    if (isNobody(error)) return;
    throw error;
  }

  switch (eventType) {
    case EFriendActionEventType.block:
      return storeBlock(userNumber, true, account);
    case EFriendActionEventType.unblock:
      return storeBlock(userNumber, false, account);
    case EFriendActionEventType.removed:
      // The other device says so too as it hears that the friend has ended it, but not that it is for good.
      return removeContact(userNumber, account, !action.isTerminate);
    case EFriendActionEventType.editName:
      return renameContact(userNumber, whatsMyName, account);
    case EFriendActionEventType.added: {
      // A block made since stays.
      if (stored?.isBlockedByMe) return undefined;
      // The server's record may have come first. Then the contact is no news, but his request still waits here.
      if (!wasContact) await addContact(userNumber, whatsMyName, account);
      return acceptRequest(userNumber, account);
    }
    default:
      return undefined;
  }
};

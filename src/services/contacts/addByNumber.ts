import { requireCurrentUser } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { tolerate } from "@/core/debugLog";
import { isSpecialNumber } from "@/core/helpers/people";
import { prefs } from "@/core/prefs";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { assertSignedIn } from "@/messaging/friends/store";
import { sendMessage } from "@/messaging/send/text";
import { createChatID } from "@/wire/chatId";
import { ECALLSTATES } from "@/wire/enums";
import type { FriendProfile } from "@/wire/records/friend";
import { explainFailure } from "./failures";
import { lookUpNumber } from "./lookUp";
import { refused, type SaveOutcome, saveContact } from "./saveContact";

export interface NewContact {
  userNumber: string;
  name: string;
  /** Asks the person, in a first message, to add the account in turn. */
  sendRequest: boolean;
}

function obstacleIn(known: FriendProfile | null): TextKey | undefined {
  if (known?.isBlockedByMe) return "FRIEND_ALREADY_IN_BLOCKED_LIST";
  return known?.isInMyContacts ? "ALERT18" : undefined;
}

function mayBeAsked({ allowMessages, imHisFriend, isBlockedByFriend, userNumber }: FriendProfile) {
  if (imHisFriend || isBlockedByFriend || isSpecialNumber(userNumber, true)) return false;
  return (
    allowMessages === ECALLSTATES.ALLOW_EVERYONE || allowMessages === ECALLSTATES.ALLOW_CONTACT_REQ
  );
}

async function ask(friend: FriendProfile): Promise<void> {
  if (mayBeAsked(friend))
    await sendMessage(friend, translateText("PLEASE_ADD_ME_TO_YOUR_CONTACTS"));
}

/** Only into a chat in which nothing was said yet. */
async function askInNewChat(friend: FriendProfile, account: string): Promise<void> {
  const chatId = createChatID(account, friend.userNumber);
  if ((await dbService.getConversationsFirstChunk(chatId)).data.length > 0) return;
  assertSignedIn(account);
  prefs.isShowBottomGuideShowed.of(account).set(true);
  await ask(friend);
}

/**
 * Asks the person to add the account in turn, if the caller wants that. Somebody who has answered
 * without adding the account is asked in their chat; for anybody else, earlier messages are request
 * enough.
 */
export async function askToBeAdded(friend: FriendProfile, account: string): Promise<void> {
  const chatId = createChatID(account, friend.userNumber);
  const { otherMessagesCount } = await dbService.getMessagesDataForUnknownQuon(chatId);
  if (otherMessagesCount === 0) return askInNewChat(friend, account);
  assertSignedIn(account);
  await ask(friend);
}

async function add({ userNumber, name, sendRequest }: NewContact): Promise<SaveOutcome> {
  const account = requireCurrentUser();
  if (userNumber === account) return refused(translateText("CANNOT_ADD_YOURSELF"));
  // One answer for every number: different ones would tell who is a contact and who is blocked.
  if (isConcealing()) return refused(translateText("SOMETHING_WENT_WRONG"));

  const knownHere = obstacleIn(await dbService.getFriendByNumber(userNumber, account));
  if (knownHere) return refused(translateText(knownHere));
  const lookup = await lookUpNumber(userNumber);
  if (!lookup.found) return refused(lookup.text);
  const { found } = lookup;
  // If he is a contact under this very name, he has been added already and the answer was lost: the
  // remaining steps are still to be done. Under another name he is a contact of whom this phone
  // hadn't heard yet, and keeps that name.
  const isContact = found.isInMyContacts && found.userName !== name;
  const knownThere = obstacleIn({ ...found, isInMyContacts: isContact });
  if (knownThere) return refused(translateText(knownThere));

  assertSignedIn(account);
  const saved = await saveContact(userNumber, name);
  if (saved.status !== "OK") return saved;
  prefs.ONBOARDING_V1_NEW_USER.of(account).remove();
  if (sendRequest) await tolerate("Asking back", askInNewChat(saved.data, account));
  return saved;
}

/** Adds the holder of a typed number, or says why not. Never rejects. */
export function addByNumber(contact: NewContact): Promise<SaveOutcome> {
  return add(contact).catch((error) => refused(explainFailure("Adding by number", error)));
}

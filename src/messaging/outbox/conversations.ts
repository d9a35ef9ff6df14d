import { requireCurrentUser } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { socketService } from "@/transport";
import { createChatID } from "@/wire/chatId";
import { ECALLSTATES, EConvoSubType, EConvoType, EScoketEvents } from "@/wire/enums";
import type { MemberFlags } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import { checkIfFriends } from "../friends/lookup";
import { assertSignedIn } from "../friends/store";
import { messagingPorts } from "../ports";
import { newPushToken } from "./push";

/** A one-to-one conversation as it travels: what differs between the two is a map by number. */
export interface SentConversation {
  chatContainIDs: string[];
  created: number;
  creator: string;
  chatId: string;
  updated: number;
  isDeleted: MemberFlags;
  users: Record<string, { unread_count: number }>;
  isFriends: MemberFlags;
  isSpam: MemberFlags;
  isGroup: false;
  pushId: string;
}

type Reachability = Pick<FriendProfile, "allowMessages" | "imHisFriend">;

export function createContainIds(one: string, other: string): string[] {
  return [one, other].sort();
}

/** Whether a new chat lands among that person's message requests. */
export function landsInRequests({ allowMessages, imHisFriend }: Reachability): boolean {
  return allowMessages === ECALLSTATES.ALLOW_CONTACT_REQ && !imHisFriend;
}

export function newConversation(
  creator: string,
  other: string,
  { creatorHasOther = true, otherHasCreator = false, isRequest = false } = {},
): SentConversation {
  const now = getAccurateTime();
  const chatId = createChatID(creator, other);
  const each = <Value>(forCreator: Value, forOther: Value) => ({
    [other]: forOther,
    [creator]: forCreator,
  });
  return {
    chatContainIDs: createContainIds(creator, other),
    created: now,
    creator,
    chatId,
    updated: now,
    isDeleted: each(false, false),
    users: each({ unread_count: 0 }, { unread_count: 0 }),
    isFriends: each(creatorHasOther, otherHasCreator),
    isSpam: each(false, isRequest),
    isGroup: false,
    pushId: newPushToken(chatId),
  };
}

export interface CreateConversationOptions {
  /** Makes me the other's contact too, as following their invitation does. */
  addOtherFriend?: boolean;
  /** Whether the chat is a message request for the other; by default their settings decide. */
  isSpam?: boolean;
  /** Only stores the chat. The first message announces it. */
  localOnly?: boolean;
}

export async function createConversation(
  friend: Reachability & { userNumber: string },
  { addOtherFriend = false, isSpam, localOnly }: CreateConversationOptions = {},
): Promise<SentConversation> {
  const account = requireCurrentUser();
  const to = friend.userNumber;
  await checkIfFriends(to);
  const isRequest = isSpam ?? landsInRequests(friend);
  const conversation = newConversation(account, to, { otherHasCreator: addOtherFriend, isRequest });
  const row = { ...conversation, isSpam: false, isInFriendsSpam: isRequest };
  await dbService.addConversation(row, false, account);
  if (localOnly) return conversation;

  assertSignedIn(account);
  socketService.emitSocketEvent(EScoketEvents.convoConfig, {
    to,
    conversation,
    type: EConvoType.CREATE,
    addOtherFriend,
    subType: addOtherFriend ? EConvoSubType.ADD_FRIEND_VIA_LINK : "",
  });
  inBackground(
    "Applying the screenshot locks",
    messagingPorts.applyBlockUponSsToConversation(conversation.chatId, to),
  );
  return conversation;
}

/** An invitation that I put off: the chat waits among my requests, as if they had written. */
export async function createSpamConversation(to: string): Promise<SentConversation> {
  const account = requireCurrentUser();
  const conversation = newConversation(to, account, { isRequest: true });
  await dbService.addConversation({ ...conversation, isSpam: true }, false, account);
  assertSignedIn(account);
  socketService.emitSocketEvent(EScoketEvents.convoConfig, {
    to,
    conversation,
    type: EConvoType.CREATE,
  });
  return conversation;
}

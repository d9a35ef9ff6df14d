/** How the outbox seals for a group: once, under the key that all its members have. */
import { createSharedRuns } from "@/core/async/serial";
import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import { type OutgoingMessage, wireMessageOf } from "@/messaging/outbox/envelope";
import {
  AwaitingOthersError,
  MessageRefusedError,
  NoMemberError,
} from "@/messaging/outbox/handOver";
import { validateConversationToken } from "@/messaging/outbox/push";
import type { Recipient, Route, Sealed, Sealer, SealOptions } from "@/messaging/outbox/sealer";
import { reportUnsealed } from "@/messaging/outbox/unsealedLog";
import { cryptoService } from "@/transport";
import { EGroupEvents, EGroupTypes, EMsgTypes } from "@/wire/enums";
import { userNumbersFrom } from "@/wire/fields";
import { hasTrait } from "@/wire/messageTypes";
import type { ConversationRecord } from "@/wire/records/conversation";
import { fetchGroupKey, getGroupKey } from "../keys/groupKeys";
import { keyOfOwn, type MessageKeying } from "../keys/messageKeys";
import { refreshGroup } from "../record/groups";
import { awaitsFirst, groupStanding } from "../standing";
import { startOwnClock } from "./ownClock";
import { pushFields } from "./push";

/** Photos that wait are tried again one by one, and all at the same time. */
const lookingAgain = createSharedRuns<unknown>();

/** The server relays these types and reads none of them. All others it has to understand. */
function isSecret(type: string): boolean {
  return hasTrait(type, "content", "alike") && !hasTrait(type, "unencrypted");
}

function envelopeType(type: string, { isResend, onlyTo }: SealOptions): EGroupTypes {
  if (onlyTo) return EGroupTypes.SEND_TO_SPECIFIC_USERS;
  if (hasTrait(type, "capture")) return EGroupTypes.SCREEN_SHOT;
  return isResend ? EGroupTypes.RESEND_MESSAGE : EGroupTypes.CREATE_MESSAGE;
}

async function envelopeOf(
  group: ConversationRecord,
  message: OutgoingMessage,
  { route: { account }, nmk, options }: { route: Route; nmk: string; options: SealOptions },
) {
  const { chatId: groupId } = group;
  const { type, created } = message;
  const { pushToken, syncToken } = await validateConversationToken(groupId, account);
  const mentions = userNumbersFrom(message.metaData?.mentionedUsers);
  const { reactedTo } = options;
  const isUnpushed = options.isSilent || options.onlyTo || hasTrait(type, "unpushed");
  const travelling = wireMessageOf(message, account, options.time);
  return {
    type: envelopeType(type, options),
    groupId,
    from: account,
    senderPublicKey: "",
    message: {
      ...travelling,
      groupId,
      chatId: groupId,
      ...(nmk && { nmk }),
      ...(type === EMsgTypes.reaction && { reactionOnUser: options.reactedTo || account }),
    },
    isPendingMessage: options.isPendingMessage,
    ...(!isUnpushed && pushFields(group, { type, created, user: account, mentions, reactedTo })),
    pushToken,
    syncPushToken: syncToken,
    ...(options.onlyTo && { to: options.onlyTo }),
    ...(options.isResend && { isGroup: true, created }),
  };
}

/**
 * Notes to whom a message went, for its marks and for members who ask for it again; and from when
 * it disappears.
 */
function noteLeaving(group: ConversationRecord, message: OutgoingMessage, me: string) {
  const others = group.chatContainIDs.filter((member) => member !== me);
  return Promise.all([dbService.addSentReport(message, others), startOwnClock(message, me)]);
}

async function encrypted(message: OutgoingMessage, secretKey: string, account: string) {
  try {
    return await cryptoService.encryptMessage({ message: message.content, secretKey });
  } catch (error) {
    reportUnsealed(message, account);
    throw error;
  }
}

function recipientOf(route: Route, group: ConversationRecord, groupKey: string): Recipient {
  const { account } = route;
  const keyingOf = async (message: OutgoingMessage): Promise<MessageKeying> =>
    group.isPublicGroup ? keyOfOwn(message, account) : { key: groupKey, nmk: "" };

  return {
    fileKey: async (message) => (await keyingOf(message)).key,
    async seal(message, options): Promise<Sealed> {
      const { key, nmk } = isSecret(message.type) ? await keyingOf(message) : { key: "", nmk: "" };
      const content = isSecret(message.type)
        ? await encrypted(message, key, account)
        : message.content;
      // A message whose earlier tries have failed may leave for the first time now.
      const isFirst = hasTrait(message.type, "content") && !message.isMsgSent && !options.onlyTo;
      return {
        eventName: EGroupEvents.GROUP_CONFIG,
        envelope: await envelopeOf(group, { ...message, content }, { route, nmk, options }),
        ...(isFirst && { onSent: () => noteLeaving(group, message, account) }),
      };
    },
  };
}

export const groupSealer: Sealer = {
  async atHand(route) {
    const { account, chatId } = route;
    const group = await dbService.getConversationsbyId(chatId, account);
    if (!group || awaitsFirst(group, account)) return null;
    const key = await getGroupKey(chatId, account);
    return key || group.isPublicGroup ? recipientOf(route, group, key) : null;
  },

  async reach(route, type) {
    const { account, chatId } = route;
    const group = await dbService.getConversationsbyId(chatId, account);
    if (!group) throw new MessageRefusedError("The group is gone");
    if (hasTrait(type, "content") && awaitsFirst(group, account)) {
      // Until the server has heard of that, its list puts the account back into the group.
      if (await dbService.isLeavingGroup(chatId, account)) {
        throw new NoMemberError("The account is leaving the group");
      }
      // Somebody may have joined whose phone couldn't say so yet. Then what waits goes.
      const looking = lookingAgain(`${account}:${chatId}`, () => refreshGroup(chatId, account));
      inBackground("Looking who has joined", looking);
      throw new AwaitingOthersError("Nobody has joined yet");
    }
    if (group.isPublicGroup) return recipientOf(route, group, "");
    // With a key, the server judges whether the account may write. Somebody who has just joined may
    // not be listed here yet.
    const isListed = group.chatContainIDs.includes(account);
    const key =
      (await getGroupKey(chatId, account)) ||
      (isListed && (await fetchGroupKey(chatId, account))?.sharedKey);
    if (!key && groupStanding(group, account) === "left") {
      throw new NoMemberError("The account has left the group");
    }
    if (!key) throw new MessageRefusedError("The account has no key of this group");
    return recipientOf(route, group, key);
  },
};

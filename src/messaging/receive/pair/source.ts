/** A one-to-one chat as a source of messages. */
import { isNobody } from "@/api/errors";
import { currentUserNumber } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { inBackground, writeLogToFile } from "@/core/debugLog";
import { isSpecialNumber } from "@/core/helpers/people";
import { dbService } from "@/db";
import { createChatID } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { type FriendRecord, friendFrom } from "@/wire/records/friend";
import type { WireMessage } from "@/wire/socket/chatConfig";
import type { FromFriend } from "../../arrivals/fromFriend";
import type { Arrival, Incoming, MessageHandler, Rule, Source } from "../../arrivals/incoming";
import { listWritten } from "../../control/chats/fetched";
import { showMessageBanner } from "../../control/notices/banner";
import { getFreindFromServerAndUpdateToDB } from "../../friends/lookup";
import { deleteMessageWithSocket, deletePrivacyMessage } from "../../send/serverDeletes";
import { emitDeliveryMessage, reportAll } from "./deliveryReports";
import { createFriendKeys } from "./friendKeys";
import { pairRuleFor } from "./rules";

export function releaseMessage(message: WireMessage): void {
  writeLogToFile(`Deleting Message ${message.type} ${message.created}`);
  // One message of this type serves all the sender's friends, and is deleted when the last of them has it.
  const isShared = message.type === EMsgTypes.userPrivacy && message.remainingDeliveredTo;
  if (isShared) deletePrivacyMessage(message.created);
  else deleteMessageWithSocket(message.created, message.conversationId);
}

export function pairSource(partner: FriendRecord, account: string): Source {
  const { userNumber } = partner;
  const keys = createFriendKeys(partner, account);

  async function tellOfLoss({ chatId, message }: Incoming): Promise<void> {
    const ownKey = textFrom(corvelService.get().publicKey);
    if (ownKey) await dbService.noticeUnread({ chatId, account, time: message.time }, ownKey);
  }

  const fromFriend = (incoming: Incoming): FromFriend => ({
    ...incoming,
    friend: keys.friend(),
    refetchFriend: keys.refetch,
    tryKey: keys.tryKey,
  });

  function ruleFor(type: string): Rule | undefined {
    const rule = pairRuleFor(type);
    if (!rule) return undefined;
    if ("decode" in rule) {
      return {
        async decode(incoming) {
          const decoded = await rule.decode(fromFriend(incoming));
          if (decoded !== "unreadable") return decoded;
          // Its author has sent it again under the new key, and this is the copy from before.
          if (await dbService.isMessageKnown(incoming.message, account)) return "known";
          // It won't come again by itself where another of the account's devices has had it.
          if (incoming.road === "batch") await tellOfLoss(incoming);
          return "unreadable";
        },
        async afterStoring(incoming) {
          inBackground("Listing a chat", listWritten(incoming.chatId, account));
          await rule.afterStoring?.(fromFriend(incoming));
        },
        afterStoringOwnCopy: async ({ chatId }) =>
          inBackground("Listing a chat", listWritten(chatId, account)),
      };
    }
    return {
      ...rule,
      async handle(incoming) {
        const outcome = await rule.handle(fromFriend(incoming));
        const stored =
          rule.changesFriend && (await dbService.getFriendByNumber(userNumber, account));
        if (stored) keys.learn(stored);
        return outcome;
      },
    };
  }

  return {
    ruleFor,
    decrypt: keys.decrypt,
    acknowledge: releaseMessage,
    reportDelivered(messages) {
      if (!isSpecialNumber(userNumber)) reportAll(userNumber, messages);
    },
    reportUnreadable(message) {
      const { sealedFor, sealedBy } = message;
      // Its author has made it unreadable, and would learn that this phone is on.
      const isProbe =
        sealedFor === corvelService.get().publicKey &&
        sealedBy === textFrom(keys.friend().publicKey);
      if (!isProbe) emitDeliveryMessage(message, true);
    },
    showBanner: (message) =>
      showMessageBanner({
        chatId: createChatID(account, userNumber),
        friend: keys.friend(),
        message,
      }),
  };
}

interface PairArrivals {
  partner: string;
  account: string;
  arrivals: readonly Arrival[];
}

const letGo = async () => "done" as const;

/** What the account changes on another device, in a chat that it has kept with a closed account, needs no key. */
function sourceWithoutPartner(userNumber: string, account: string): Source {
  const source = pairSource(friendFrom({ userNumber }), account);
  return {
    ...source,
    ruleFor(type) {
      const rule = source.ruleFor(type);
      if (!rule || "decode" in rule) return { handle: letGo };
      const handle: MessageHandler = (incoming) =>
        incoming.isOwnCopy ? rule.handle(incoming) : letGo();
      return { ...rule, handle };
    },
  };
}

/**
 * Null when the friend's account no longer exists, and only he has written: his messages are dropped. Rejects when the
 * server can't say.
 */
export async function findPairSource({
  partner,
  account,
  arrivals,
}: PairArrivals): Promise<Source | null> {
  try {
    return pairSource(await getFreindFromServerAndUpdateToDB(partner), account);
  } catch (error) {
    if (!isNobody(error)) throw error;
    if (arrivals.some(({ isOwnCopy }) => isOwnCopy)) return sourceWithoutPartner(partner, account);
    if (currentUserNumber() === account)
      for (const { message } of arrivals) releaseMessage(message);
    return null;
  }
}

/*
 * Settles what each type of message does in a one-to-one chat. A rule has either `decode`, which
 * turns the message into something to store, or `handle`, which acts on it directly. The chat's
 * source looks rules up through `pairRuleFor` and adds the friend and his keys to the incoming
 * message before it runs one. In this table, the handlers marked `erases` are wrapped in
 * `unlessBlocked`, so a block can stop them before they start.
 */
import { EMsgTypes } from "@/wire/enums";
import type { TypeWith } from "@/wire/messageTypes";
import { writtenAt } from "@/wire/time";
import type { FromFriend, PairHandler } from "../../arrivals/fromFriend";
import type { Rule } from "../../arrivals/incoming";
import { processBubbleMessageSettingMsg } from "../../control/chats/timers";
import { processUserPrivacyMessage } from "../../control/friends/privacy";
import {
  processIncomingOfflineLockMessage,
  processUnblockRequest,
} from "../../control/locks/lockMessages";
import { isKeptFrom } from "../../friends/kept";
import { countCall, decodeMissedCall, processAcceptedCall } from "../effects/calls";
import * as changes from "../effects/changes";
import * as notices from "../effects/friendNotices";
import * as receipts from "../effects/receipts";
import { COMMON_RULES } from "../handlers";

/**
 * After the handler of a rule with `changesFriend`, the source reads the stored friend again and
 * learns his key, so a later message in the same run is tried with the new one first.
 */
type PairRule = Rule<FromFriend> & {
  /** The messages after it need the friend's record read again. */
  changesFriend?: true;
};

/**
 * The table must have these two besides the relayed types: `satisfies` won't compile if one has no
 * entry.
 */
type ServersWord = typeof EMsgTypes.mediaTimeExceeded | typeof EMsgTypes.reversePinTriggered;

/** For what takes something away here: whoever had blocked its author by then keeps it. */
const unlessBlocked =
  (handle: PairHandler): PairHandler =>
  async (incoming) => {
    const { message, account } = incoming;
    // The time asked about is when the message was written, not when it came in, since it may have
    // waited long on the way.
    const isKept = await isKeptFrom(message.user, account, writtenAt(message));
    // A message that is held back ends as "done" without reaching its handler, and the caller
    // isn't told that it was skipped.
    return isKept ? "done" : handle(incoming);
  };

const TIMER: PairRule = { handle: processBubbleMessageSettingMsg, leavesRow: true };
/**
 * Three types share this rule, so a change to it reaches all of them.
 */
const LOCK: PairRule = { handle: processIncomingOfflineLockMessage, leavesRow: true };

/** What each type of message does in a one-to-one chat. */
const RULES: Readonly<Record<string, PairRule>> = {
  ...COMMON_RULES,
  [EMsgTypes.missedCall]: { decode: decodeMissedCall, afterStoring: countCall },
  [EMsgTypes.screenShot]: { decode: notices.decodeCapture },
  [EMsgTypes.screenRecording]: { decode: notices.decodeCapture },
  [EMsgTypes.addedByInviteLink]: { decode: notices.decodeInvitation },
  [EMsgTypes.sentYouInvitationLink]: { decode: notices.decodeInvitation },
  [EMsgTypes.addedByQRCode]: { decode: notices.decodeInvitation },
  [EMsgTypes.sentYouQRCode]: { decode: notices.decodeInvitation },

  [EMsgTypes.delivery]: { handle: receipts.processDeliveryReport },
  [EMsgTypes.messageNotDelivered]: { handle: receipts.processNotDeliveredReport },
  [EMsgTypes.bubbleMessageSeen]: { handle: receipts.processBubbleMessageSeen },
  [EMsgTypes.viewOnceOpened]: { handle: receipts.processViewOnceOpened },
  [EMsgTypes.mediaTimeExceeded]: { handle: receipts.processMediaTimeExceeded, takesOwnCopy: true },

  [EMsgTypes.deleteMessages]: {
    handle: unlessBlocked(changes.processDeleteForEveryone),
    erases: true,
  },
  [EMsgTypes.deleteMessageForMe]: { handle: changes.processDeleteForMe },
  [EMsgTypes.acceptedCall]: { handle: processAcceptedCall },

  [EMsgTypes.bubbleMessageSetting]: TIMER,
  [EMsgTypes.offlineLock]: LOCK,
  [EMsgTypes.chatLockOnSSMsg]: LOCK,
  [EMsgTypes.screenShotProtection]: LOCK,
  [EMsgTypes.ssUnblockRequest]: { handle: processUnblockRequest, actsOnce: true },

  [EMsgTypes.keyChanged]: { handle: notices.processKeyChanged },
  [EMsgTypes.userPrivacy]: { handle: processUserPrivacyMessage },
  [EMsgTypes.friendAction]: {
    handle: notices.processFriendAction,
    changesFriend: true,
    actsOnce: true,
  },
  [EMsgTypes.conversationDeleted]: {
    handle: unlessBlocked(notices.processConversationDeleted),
    actsOnce: true,
    erases: true,
  },
  [EMsgTypes.reversePinTriggered]: {
    handle: unlessBlocked(notices.processReversePin),
    actsOnce: true,
    erases: true,
  },
} satisfies Record<TypeWith<"relayed"> | ServersWord, PairRule>;

export function pairRuleFor(type: string): PairRule | undefined {
  // The type comes off the wire. A plain lookup of "constructor" would find what every object
  // inherits and pass it off as a rule; this way it gives undefined, like any unknown type.
  return Object.hasOwn(RULES, type) ? RULES[type] : undefined;
}

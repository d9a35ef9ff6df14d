import { EMsgTypes } from "@/wire/enums";
import type { TypeWith } from "@/wire/messageTypes";
import { processBubbleMessageSettingMsg } from "../control/chats/timers";
import { processUserPrivacyMessage } from "../control/friends/privacy";
import {
  processIncomingOfflineLockMessage,
  processUnblockRequest,
} from "../control/locks/lockMessages";
import * as decoders from "./content/decoders";
import { processAcceptedCall } from "./effects/calls";
import * as changes from "./effects/changes";
import * as notices from "./effects/friendNotices";
import * as receipts from "./effects/receipts";
import type { MessageHandler } from "./incoming";
import { processIncomingReactionMessage } from "./reactions/intake";

export interface ControlRule {
  handle: MessageHandler;
  /** One's own other devices may say this too. */
  takesOwnCopy?: true;
  /** It leaves a row under its id, by which a second copy is known. */
  leavesRow?: true;
  /** The messages after it need the friend's record read again. */
  changesFriend?: true;
}

/** Content is decoded and stored; anything else is acted on. */
export type Rule = { decode: decoders.Decoder } | ControlRule;

type ServersWord = typeof EMsgTypes.mediaTimeExceeded | typeof EMsgTypes.reversePinTriggered;

/** What each type of message does, whichever way it arrives. */
const RULES: Readonly<Record<string, Rule>> = {
  [EMsgTypes.text]: { decode: decoders.decodeText },
  [EMsgTypes.image]: { decode: decoders.decodeMedia },
  [EMsgTypes.multiImages]: { decode: decoders.decodeMedia },
  [EMsgTypes.video]: { decode: decoders.decodeMedia },
  [EMsgTypes.voice]: { decode: decoders.decodeMedia },
  [EMsgTypes.file]: { decode: decoders.decodeMedia },
  [EMsgTypes.vemmoMediaFile]: { decode: decoders.decodeMedia },
  [EMsgTypes.shareContact]: { decode: decoders.decodeContact },
  [EMsgTypes.groupLink]: { decode: decoders.decodeGroupLink },
  [EMsgTypes.sticker]: { decode: decoders.decodeSticker },
  [EMsgTypes.missedCall]: { decode: decoders.decodeMissedCall },
  [EMsgTypes.screenShot]: { decode: decoders.decodeNotice },
  [EMsgTypes.screenRecording]: { decode: decoders.decodeNotice },
  [EMsgTypes.addedByInviteLink]: { decode: decoders.decodeInvitation },
  [EMsgTypes.sentYouInvitationLink]: { decode: decoders.decodeInvitation },
  [EMsgTypes.addedByQRCode]: { decode: decoders.decodeInvitation },
  [EMsgTypes.sentYouQRCode]: { decode: decoders.decodeInvitation },

  [EMsgTypes.delivery]: { handle: receipts.processDeliveryReport },
  [EMsgTypes.messageNotDelivered]: { handle: receipts.processNotDeliveredReport },
  [EMsgTypes.bubbleMessageSeen]: { handle: receipts.processBubbleMessageSeen },
  [EMsgTypes.viewOnceOpened]: { handle: receipts.processViewOnceOpened },
  [EMsgTypes.mediaTimeExceeded]: { handle: receipts.processMediaTimeExceeded, takesOwnCopy: true },

  [EMsgTypes.editMessage]: { handle: changes.processIncomingEditMessageEvent, takesOwnCopy: true },
  [EMsgTypes.deleteMessages]: { handle: changes.processDeleteForEveryone, takesOwnCopy: true },
  [EMsgTypes.deleteMessageForMe]: { handle: changes.processDeleteForMe, takesOwnCopy: true },
  [EMsgTypes.vemmoMeta]: { handle: changes.processCompanionKey, takesOwnCopy: true },
  [EMsgTypes.reaction]: { handle: processIncomingReactionMessage, takesOwnCopy: true },
  [EMsgTypes.acceptedCall]: { handle: processAcceptedCall, leavesRow: true },

  [EMsgTypes.bubbleMessageSetting]: { handle: processBubbleMessageSettingMsg, leavesRow: true },
  [EMsgTypes.offlineLock]: { handle: processIncomingOfflineLockMessage, leavesRow: true },
  [EMsgTypes.chatLockOnSSMsg]: { handle: processIncomingOfflineLockMessage, leavesRow: true },
  [EMsgTypes.screenShotProtection]: { handle: processIncomingOfflineLockMessage, leavesRow: true },
  [EMsgTypes.ssUnblockRequest]: { handle: processUnblockRequest, leavesRow: true },

  [EMsgTypes.keyChanged]: { handle: notices.processKeyChanged },
  [EMsgTypes.userPrivacy]: { handle: processUserPrivacyMessage, changesFriend: true },
  [EMsgTypes.friendAction]: { handle: notices.processFriendAction, changesFriend: true },
  [EMsgTypes.conversationDeleted]: { handle: notices.processConversationDeleted },
  [EMsgTypes.reversePinTriggered]: { handle: notices.processReversePin },
} satisfies Record<TypeWith<"relayed"> | ServersWord, Rule>;

export function ruleFor(type: string): Rule | undefined {
  return Object.hasOwn(RULES, type) ? RULES[type] : undefined;
}

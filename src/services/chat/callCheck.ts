/*
 * Decides whether somebody may be called and, if not, for which reason and with which text. A
 * target is first reduced to its partner's number; then the friend's record is checked for blocks
 * and the cached conversation for screenshot locks. All of this is synchronous, so an answer can
 * be had while a screen is drawn. The prompt builds on the same answer and adds an alert, from
 * which a locked chat can be opened.
 */
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { getOtherUserNumberFromChatId } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { createChatID, isOneToOne } from "@/wire/chatId";
import { enumeration, type ValueOf } from "@/wire/enumeration";
import { padNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import { openQuickChat } from "./opening";

export const ECallBlockReason = enumeration(
  "NONE",
  "BLOCKED_BY_FRIEND",
  "BLOCKED_BY_ME",
  "BLOCKED_ON_SS_FOR_ME",
  "BLOCKED_ON_SS_FOR_OTHER",
);
export type ECallBlockReason = ValueOf<typeof ECallBlockReason>;

/** A friend, a chat, a user number or the id of a one-to-one chat. */
export type CallTarget = (Partial<FriendProfile> & { chatId?: string }) | string | null | undefined;

export interface CallAvailability {
  canCall: boolean;
  reason: ECallBlockReason;
  message: string;
  userNumber: string;
  chatId: string;
}

/**
 * Functions, so that a text is translated when it is asked for and not when the module loads.
 */
const MESSAGES: Record<ECallBlockReason, (userNumber: string) => string> = {
  NONE: () => "",
  BLOCKED_BY_FRIEND: (userNumber) => translateText("ALERT8", userNumber),
  BLOCKED_BY_ME: () => translateText("ALERT_BLOCKED_BY_ME"),
  BLOCKED_ON_SS_FOR_ME: () => translateText("CALL_BLOCKED_ON_SS_FOR_ME"),
  BLOCKED_ON_SS_FOR_OTHER: () => translateText("CALL_BLOCKED_ON_SS_FOR_OTHER"),
};

function partnerOf(target: CallTarget): string {
  const named = typeof target === "string" ? target : target?.userNumber || target?.chatId || "";
  return isOneToOne(named) ? (getOtherUserNumberFromChatId(named) ?? "") : padNumber(named);
}

/**
 * A target with a user number is taken as the friend itself: its own block flags count and nothing
 * is looked up. A string or a bare chat is looked up by its partner.
 */
function friendOf(target: CallTarget): Partial<FriendProfile> | null {
  if (typeof target !== "string" && target?.userNumber) return target;
  return dbService.getFriendInPreferences(partnerOf(target));
}

const chatWith = (partner: string) => partner && createChatID(currentUserNumber(), partner);

/**
 * If both are locked out, the account's own lock is the one reported. A chat that isn't cached
 * counts as unlocked.
 */
function screenshotLock(partner: string): ECallBlockReason {
  const lockedFor = dbService.getCachedConversationById(chatWith(partner))?.chatLockedFor ?? {};
  if (lockedFor[currentUserNumber()]) return ECallBlockReason.BLOCKED_ON_SS_FOR_ME;
  return lockedFor[partner] ? ECallBlockReason.BLOCKED_ON_SS_FOR_OTHER : ECallBlockReason.NONE;
}

/**
 * The order decides which reason is given: with both block flags set it is BLOCKED_BY_FRIEND, and
 * either block hides a screenshot lock.
 */
function obstacleTo(target: CallTarget): ECallBlockReason {
  const friend = friendOf(target);
  if (friend?.isBlockedByFriend) return ECallBlockReason.BLOCKED_BY_FRIEND;
  return friend?.isBlockedByMe ? ECallBlockReason.BLOCKED_BY_ME : screenshotLock(partnerOf(target));
}

export function getCallAvailability(target: CallTarget): CallAvailability {
  const userNumber = partnerOf(target);
  // Without a partner there is nothing to check: the reason is NONE and the chat id stays empty.
  const reason = userNumber ? obstacleTo(target) : ECallBlockReason.NONE;
  const message = MESSAGES[reason](userNumber);
  const canCall = reason === ECallBlockReason.NONE;
  return { canCall, reason, message, userNumber, chatId: chatWith(userNumber) };
}

export function canCallUser(user: CallTarget): boolean {
  return getCallAvailability(user).canCall;
}

/** Whether either of the two is locked out of the chat for a screenshot. */
export function isConversationBlockedOnSS(chatOrFriend: CallTarget): boolean {
  return screenshotLock(partnerOf(chatOrFriend)) !== ECallBlockReason.NONE;
}

const LOCK_PROMPTS = {
  BLOCKED_ON_SS_FOR_ME: "CALL_BLOCKED_ON_SS_FOR_ME_PROMPT",
  BLOCKED_ON_SS_FOR_OTHER: "CALL_BLOCKED_ON_SS_FOR_OTHER_PROMPT",
} as const;

/** Whether the call may be placed. If not it says why, and a locked chat is offered to be opened. */
export function validateCallAllowed(target: CallTarget, showPrompt = true): boolean {
  const { canCall, reason, message, chatId } = getCallAvailability(target);
  if (canCall || !showPrompt) return canCall;

  if (reason === "BLOCKED_ON_SS_FOR_ME" || reason === "BLOCKED_ON_SS_FOR_OTHER") {
    alertService.show(translateText(LOCK_PROMPTS[reason]), {
      buttonText: translateText("OPEN_CHAT"),
      onPress() {
        // Looked up at the press, not when the alert appears. If no friend is found, the press
        // opens nothing.
        const friend = friendOf(target);
        if (friend) void openQuickChat(chatId, friend);
      },
    });
  } else {
    alertService.show(message);
  }
  return false;
}

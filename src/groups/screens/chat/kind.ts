/** The chat of many people, as the chat screen asks for it. */

import { alertService } from "@/core/alerts";
import { EListners } from "@/core/channels";
import { onChatChange } from "@/core/chats/chatChanges";
import { checkFeatureAccess, checkIfScreenShotMessageDisabled } from "@/core/corvel/featureAccess";
import { inBackground } from "@/core/debugLog";
import { allOf, subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { dbService } from "@/db";
import { groupActions } from "@/groups/actions";
import { groupStanding } from "@/groups/standing";
import { sendAllMedia } from "@/messaging/media/send";
import { setOwnReaction } from "@/messaging/send/reactions";
import { resendMessage } from "@/messaging/send/send";
import type { GroupChatScreenParams } from "@/services/chat/routes";
import { isCaptureExempt } from "@/services/security/screenCapture";
import { mentionedNumbers } from "@/services/texts/mentions";
import { createChatSession } from "@/ui/chat/session/createSession";
import { keepIfSame } from "@/ui/chat/session/keepIfSame";
import { followRow } from "@/ui/chat/session/reload";
import type { ChangeRules, ChatKind, FooterFace, Written } from "@/ui/chat/session/types";
import { refusalOfGroup } from "@/ui/chat/share/targets/refusal";
import { EMsgTypes } from "@/wire/enums";
import { toChatDetails } from "@/wire/records/conversation";
import type { MessageRecord } from "@/wire/records/message";
import { type GroupArea, groupAreaOf } from "./footerRules";
import { type GroupSession, type GroupState, initialGroupState } from "./state";

/**
 * Somebody who left or was refused would get `gone`, but a link brings him back as a visitor: to
 * `join` in a public group, otherwise to `askToJoin`. The footer sets `cameByLink` to false after
 * an answer, and then his real standing counts again.
 */
export function areaOf({ chat, me, cameByLink }: GroupState): GroupArea {
  const standing = groupStanding(chat, me);
  const isOut = standing === "left" || standing === "refused";
  return groupAreaOf(isOut && cameByLink ? "visitor" : standing, chat);
}

export function isGroupAdmin({ chat, me }: Pick<GroupState, "chat" | "me">): boolean {
  return chat.admin.includes(me);
}

const isMember = ({ chat, me }: GroupState) => chat.chatContainIDs.includes(me);

const isPoster = (state: GroupState) => areaOf(state) === "composer";

/**
 * The order decides: a selection keeps its foot even where one can't write, and only then does the
 * right to write count.
 */
function footerFace(state: GroupState): FooterFace {
  if (state.selection) return "selection";
  if (!isPoster(state)) return "closed";
  // A card that waits makes room for the field in which a message is changed.
  return state.pendingContact && !state.editing ? "contactCard" : "composer";
}

/**
 * Returns once the message is there and leaves `sent` to the background, so a failure in sending
 * doesn't reach the caller. Mentions are looked for in texts only.
 */
async function write({ get }: GroupSession, written: Written): Promise<MessageRecord> {
  const mentioned = written.type === EMsgTypes.text ? mentionedNumbers(written.text) : [];
  const { message, sent } = await groupActions.write({
    ...written,
    groupId: get().chatId,
    mentioned,
  });
  inBackground("Following a sent message", sent);
  return message;
}

function eraseable(state: GroupState, messages: readonly MessageRecord[]): boolean {
  // The members' phones take nothing more from somebody who has left.
  if (!isMember(state)) return false;
  if (isGroupAdmin(state)) return true;
  // One message of somebody else's, or one already deleted, refuses the whole selection; an admin
  // has passed above without this check.
  return messages.every(
    ({ isMine, isDeleted, isMsgDeleted }) => isMine && !isDeleted && !isMsgDeleted,
  );
}

/**
 * 60 stays 60 where the feature is granted, and becomes 0 where it isn't.
 */
const timerOf = (seconds: number) => (checkFeatureAccess("groupTimer") ? seconds : 0);

async function readDetails({ get, set }: Pick<GroupSession, "get" | "set">): Promise<void> {
  const { chatId, me } = get();
  const [stored, hasFading] = await Promise.all([
    dbService.getConversationsbyId(chatId, me),
    dbService.hasActiveBubbleMessages(chatId),
  ]);
  // Without a row the details stay as they are, and `leaveIfGone` decides about leaving.
  if (!stored) return set({ hasFading });
  // `bubbleDuration` is taken out to go through `timerOf`. When `followRow` names none, the key is
  // left out below as well, since setting it to undefined would overwrite the duration in the
  // state.
  const { bubbleDuration, ...changes } = followRow(get(), toChatDetails(stored));
  set({
    ...changes,
    ...(bubbleDuration !== undefined && { bubbleDuration: timerOf(bubbleDuration) }),
    hasFading,
  });
}

/** The server may switch timers off, and on again: the stored one comes back. */
function followTimerAccess(session: GroupSession): void {
  // Starts from the chat's `bubbleMessageTimer`, as the session's own duration is already 0 once
  // the feature was off: a stored 60 turns to 0, then to 60 again.
  session.set({ bubbleDuration: timerOf(session.get().chat.bubbleMessageTimer) });
}

/**
 * The group may end, or be taken off this phone, while it or a page of its own is open. A person
 * who has gone on to a member's chat from here stays there, and leaves once the group is in front
 * again.
 */
async function leaveIfGone(session: GroupSession): Promise<void> {
  const { chatId, me } = session.get();
  // `currentChat` is read after this wait, so what counts is where the person is by then.
  const isGone = !(await dbService.getConversationsbyId(chatId, me));
  // On a page of the group to which a member's chat has led back, no chat is the current one.
  if (isGone && [chatId, ""].includes(globalState.currentChat)) session.leave();
}

const follow = (session: GroupSession) => inBackground("Following a group", leaveIfGone(session));

function tellOfCapture(session: GroupSession): void {
  const { chatId, me, isInFront } = session.get();
  // A group that lies under another chat isn't what was captured, and only a member tells the
  // others.
  const isTold = isInFront && isMember(session.get());
  if (!isTold || isCaptureExempt() || checkIfScreenShotMessageDisabled(me)) return;
  inBackground("Telling of a screenshot", groupActions.tellOfScreenshot(chatId));
}

/**
 * A reaction asks for membership alone, so members may react where only admins post; answering and
 * changing a text need the right to write.
 */
const TAKES: ChangeRules<GroupState> = {
  answer: isPoster,
  [EMsgTypes.editMessage]: isPoster,
  [EMsgTypes.reaction]: isMember,
  erasure: eraseable,
};

const GROUP: ChatKind<GroupState> = {
  footerFace,
  // Tells of the refusal only while a message is being changed or something covers the chat;
  // otherwise the closed foot says why. The result hangs on `isOpen` alone, so a missing refusal
  // text doesn't open the group.
  mayWrite(state, { isAmending, isCovered }) {
    const isOpen = isPoster(state);
    const refusal = !isOpen && (isAmending || isCovered) && refusalOfGroup(state.chat);
    if (refusal) alertService.show(refusal);
    return isOpen;
  },
  takesChange: (state, change, messages) => TAKES[change](state, messages),
  blocksCapture: ({ hasFading }) => hasFading,
  send: write,
  // Each file gets the group's id, and the stored messages are returned without waiting for the
  // files to be sent.
  async sendMedia({ get }, media) {
    const { chatId } = get();
    const stored = await sendAllMedia(media.map((attached) => ({ ...attached, chatId })));
    for (const { sent } of stored) inBackground("Following a sent file", sent);
    return stored.map(({ message }) => message);
  },
  sendAgain: (_state, message) => resendMessage(message),
  edit: (_state, stored, text) => groupActions.edit(stored, text, mentionedNumbers(text)),
  eraseForMe: ({ chatId }, messages) => groupActions.eraseForMe(chatId, messages),
  eraseForEveryone: ({ chatId }, messages) => groupActions.eraseForEveryone(chatId, messages),
  react: (_state, message, key) => setOwnReaction(message, key),
  changeTimer: ({ chatId }, seconds) => groupActions.setTimer(chatId, seconds),
  readDetails,
  whileOpen: (session) =>
    allOf(
      onChatChange(session.get().chatId, () => follow(session)),
      subscribeTo(EListners.groupTimerAccessChanged, () => followTimerAccess(session)),
    ),
  // A change heard while another chat was in front moved nobody, so the row is asked for again on
  // the way back.
  whileInFront(session) {
    follow(session);
    return subscribeTo(EListners.ScreenshotTaken, () => tellOfCapture(session));
  },
};

/**
 * The timer passes through `timerOf` before the first drawing, so a duration that isn't granted
 * doesn't show until the first reading.
 */
export function createGroupSession(params: GroupChatScreenParams): GroupSession {
  const state = initialGroupState(params);
  const bubbleDuration = timerOf(state.bubbleDuration);
  return createChatSession(GROUP, keepIfSame(state, { ...state, bubbleDuration }), "poptotop");
}

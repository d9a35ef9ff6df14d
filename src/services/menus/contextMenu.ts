/*
 * Builds the menu of actions for one message and holds the rules for who may do what. ORDER gives
 * the candidates for a kind of menu, CONDITIONS drops those that this message or account doesn't
 * allow, and LOOKS dresses the rest with a title and an icon. The rules run afresh for each menu,
 * so age, account and settings count as they are at that moment. The age limit for editing is
 * exported too, and messageActions.ts uses it for the long-press overlay.
 */
import { currentUserNumber } from "@/core/account";
import { isImageOrVideo } from "@/core/helpers/content";
import { isYarvoSupportTeam } from "@/core/helpers/people";
import { type TextKey, translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { partnerInChat } from "@/wire/chatId";
import type { ValueOf } from "@/wire/enumeration";
import { EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import { canTranslate } from "../links/addresses";

export const ECONTEXTACTIONS = {
  COPY: "copy",
  REPLY: "reply",
  FORWARD: "forward",
  EDIT: "edit",
  TRANSLATE: "translate",
  INFO: "info",
  ERASE: "erase",
  SELECT: "select",
  REPORT: "report",
} as const;
export type ContextAction = ValueOf<typeof ECONTEXTACTIONS>;

/** "others" is media that is present; "deletedMessage" also stands for media that is gone. */
export type MenuKind = "text" | "others" | "deletedMessage";

export interface MenuItem {
  actionKey: ContextAction;
  actionTitle: string;
  icon: { type: "IMAGE_SYSTEM"; imageValue: { systemName: string } };
  menuAttributes?: ["destructive"];
}

export interface SubMenu {
  menuTitle: string;
  menuItems: MenuItem[];
}

const LOOKS: Record<ContextAction, [title: TextKey, icon: string]> = {
  copy: ["COPY", "doc.on.doc"],
  reply: ["REPLY", "arrowshape.turn.up.left"],
  forward: ["FORWARD", "arrowshape.turn.up.right"],
  edit: ["EDIT", "pencil"],
  translate: ["TRANSLATE", "globe"],
  info: ["MESSAGE_INFO", "ellipsis"],
  erase: ["ERASE", "trash"],
  select: ["SELECT", "checkmark.square"],
  report: ["REPORT", "exclamationmark.triangle"],
};

/**
 * The order here is the order on screen, since filtering never rearranges. Being listed isn't
 * enough: an action must also pass its entry in CONDITIONS, if it has one.
 */
const ORDER: Record<MenuKind, { main: ContextAction[]; more: ContextAction[] }> = {
  text: {
    main: ["copy", "edit", "forward", "reply", "translate", "info", "erase"],
    more: ["select", "report"],
  },
  others: { main: ["reply", "edit", "forward", "info", "erase"], more: ["select", "report"] },
  deletedMessage: { main: ["forward", "erase"], more: ["select"] },
};

const HOUR_MS = 3_600_000;
const EDITABLE_HOURS = 24;

/** Nobody else has it. A note to self never counts as sent. */
function hasYetToLeave(message: MessageRecord): boolean {
  const { isMine, isMsgSent, sentTime, conversationId, user } = message;
  // A set sentTime means it has left, even while isMsgSent is still false. In a note to self the
  // partner is the user, so an unsent note of 50 hours is too old like any other.
  return isMine && !isMsgSent && sentTime === null && partnerInChat(conversationId, user) !== user;
}

/** Only whole hours count, so a message stays editable until it is 25 hours old, or for as long as it waits to be sent. */
export function isTooOldToEdit(message: MessageRecord): boolean {
  if (hasYetToLeave(message)) return false;
  const { created } = message;
  // 24.9 hours are cut to 24, which isn't more than 24; 25 hours are. A creation time ahead of the
  // clock gives a negative number and counts as new.
  return Math.trunc((getAccurateTime() - Number(created)) / HOUR_MS) > EDITABLE_HOURS;
}

function hasEditableText({ type, content, isMediaUploaded }: MessageRecord): boolean {
  if (type === EMsgTypes.text) return true;
  // Only an existing caption can be changed: a picture without one, or one still uploading, offers
  // no edit.
  return isImageOrVideo(type) && isMediaUploaded && Boolean(visualContentOf(content).text);
}

/** For as long as that is so, its writer may change its words. */
export const mayBeEdited = (message: MessageRecord): boolean =>
  message.isMine && !isTooOldToEdit(message) && hasEditableText(message);

type Condition = (message: MessageRecord, kind: MenuKind) => boolean;

/** An action without a condition is always offered. */
const CONDITIONS: Partial<Record<ContextAction, Condition>> = {
  // Uploaded media in a bubble message is held back whatever the flags say. Otherwise
  // metaData.allowDownload must be exactly true; the message's own allowDownload counts only for
  // media that is present, so it doesn't make a text forwardable.
  forward: ({ messageType, type, metaData, allowDownload }, kind) =>
    !(messageType === EMsgSendTypes.bubble && hasTrait(type, "uploaded")) &&
    (metaData.allowDownload === true || (allowDownload && kind === "others")),
  edit: mayBeEdited,
  translate: () => isYarvoSupportTeam(currentUserNumber()) && canTranslate(),
  info: ({ isMine }) => isMine,
  report: ({ isMine, type }) => !isMine && hasTrait(type, "reportable"),
};

function itemFor(actionKey: ContextAction): MenuItem {
  const [title, systemName] = LOOKS[actionKey];
  return {
    actionKey,
    actionTitle: translateText(title),
    icon: { type: "IMAGE_SYSTEM", imageValue: { systemName } },
    ...(actionKey === ECONTEXTACTIONS.ERASE && { menuAttributes: ["destructive"] }),
  };
}

export function getContextMenuActions(
  kind: MenuKind,
  message: MessageRecord,
): (MenuItem | SubMenu)[] {
  // A missing condition gives undefined, which becomes true; a condition's false stays false,
  // because ?? replaces only null and undefined.
  const offered = (actions: ContextAction[]) =>
    actions.filter((action) => CONDITIONS[action]?.(message, kind) ?? true).map(itemFor);
  const { main, more } = ORDER[kind];
  // The submenu always comes last and is never empty, as each kind lists "select" there and that
  // has no condition.
  return [...offered(main), { menuTitle: translateText("MORE"), menuItems: offered(more) }];
}

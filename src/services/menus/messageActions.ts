/*
 * Carries out what is chosen from a message's menu, and opens the overlay that leads there.
 * getContextMenuMethods looks the action up in one table: some entries work here, through the
 * clipboard, the database, a modal or the share sheet, while select, erase and edit go back to
 * handlers that the bubble's owner passed in. Replying travels as a local event to the composer.
 * Copying, translating and forwarding a text share textOf, so they agree on what a message's words
 * are.
 */
import { apiService } from "@/api";
import { toastFailure } from "@/api/tellFailure";
import { EListners } from "@/core/channels";
import type { BubblePreview, LongPressedBubble, ReplyState } from "@/core/channels/messageMenus";
import { emitLocalEvent } from "@/core/events";
import { isImageOrVideo, wordsOf } from "@/core/helpers/content";
import { pathFinder } from "@/core/media/mediaPaths";
import { askModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device, type SharedFile } from "@/device";
import { EMsgTypes } from "@/wire/enums";
import { isOn } from "@/wire/json";
import type { ChatDetails } from "@/wire/records/conversation";
import { type MessageRecord, mediaPathsOf, visualContentOf } from "@/wire/records/message";
import { addresses } from "../links/addresses";
import { showShareModal } from "../links/intents";
import { openLink } from "../links/openLink";
import { filterMentionDataFromTextContent, resolveMentions } from "../texts/mentions";
import { type ContextAction, isTooOldToEdit } from "./contextMenu";

/**
 * Adds this modal's props to the shared interface, so that askModal checks what is passed below.
 */
declare module "@/core/modals" {
  interface ModalProps {
    messageDetailModal: BubblePreview & {
      message: MessageRecord & { groupDetails?: ChatDetails };
      callBack(): void;
    };
  }
}

/** Makes `replyingTo` the message that the open chat's composer answers, or ends the reply. */
export function emitRepyingMessageData(
  state: boolean,
  replyingTo: ReplyState["replyingTo"] = {},
  details: Pick<ReplyState, "extraData" | "reaction"> = {},
): void {
  emitLocalEvent(EListners.replyingStateListener, { state, replyingTo, ...details });
}

export async function replyMessageView(message: MessageRecord): Promise<void> {
  // Mentions are resolved before the event goes out, so the composer gets the message and its
  // names together.
  emitRepyingMessageData(true, message, { extraData: await resolveMentions(message) });
}

const FORWARDED_AS = new Map<string, SharedFile["fileType"]>([
  [EMsgTypes.image, "image"],
  [EMsgTypes.multiImages, "image"],
  [EMsgTypes.video, "video"],
]);

export function setForwardMessage(message: MessageRecord): void {
  // Types outside the map travel as documents. A voice note is one of them, and wasVoiceNote keeps
  // what it was.
  const fileType = FORWARDED_AS.get(message.type) ?? "document";
  // Only a file has a name to keep; for other types, or a file without one, this is an empty
  // string.
  const fileName = (message.type === EMsgTypes.file && message.imageMetaData.fileName) || "";
  const wasVoiceNote = message.type === EMsgTypes.voice;
  const isVoiceAltered = wasVoiceNote && isOn(message.metaData.isVoiceAltered);
  const shared = { fileType, fileName, wasVoiceNote, isVoiceAltered };
  // A message with several pictures gives one entry per path, all with the same shared values.
  // Paths that pathFinder answers with an empty string are dropped, and if none is left no modal
  // opens.
  const files = mediaPathsOf(message)
    .map((path) => ({ filePath: pathFinder(path, { asDocumentUrl: true }), ...shared }))
    .filter(({ filePath }) => filePath !== "");
  if (files.length > 0) showShareModal(files, message.conversationId);
}

/** Reads the message anew: the list's copy may know of fewer deliveries. */
export async function showMessageInfoModal(
  shown: MessageRecord & { groupDetails?: ChatDetails },
  preview: BubblePreview = {},
): Promise<void> {
  const stored = await dbService.getMessagebyCreated(shown);
  // The message may have gone from the database since the list was drawn; then nothing opens.
  if (!stored) return;
  // Picked one by one because the menu passes its whole bubble here, with handlers that the modal
  // has no use for.
  const { userNames, contentWithoutNames, innerView } = preview;
  void askModal("messageDetailModal", "callBack", {
    message: { ...stored, groupDetails: shown.groupDetails },
    userNames,
    contentWithoutNames,
    innerView,
  });
}

export function showMessageReportModal(reportedMsg: MessageRecord): void {
  void askModal("MessageReportModal", "callBack", { reportedMsg });
}

async function textOf(message: MessageRecord, reader?: { forOthers: boolean }): Promise<string> {
  // For a picture or video the words are its caption, or an empty string without one.
  if (isImageOrVideo(message.type)) return visualContentOf(message.content).text ?? "";
  const content = await filterMentionDataFromTextContent(message, reader);
  return wordsOf({ user: message.user, content });
}

async function copy(message: MessageRecord): Promise<void> {
  try {
    // The promise is handed over without awaiting it, so the clipboard call starts within the same
    // tap. Browsers may refuse a write that begins later.
    await device.links.setClipboard(textOf(message));
  } catch (error) {
    toastFailure("Copying a message", error, translateText("COPY_FAILED"));
  }
}

/** The translation shows under the text. */
async function storeTranslation(message: MessageRecord): Promise<void> {
  // Reading and writing back both use the message's own account, not whichever is current after
  // the wait.
  const account = message.isMessageFor;
  const reply = await apiService.translateTextToEnglish(await textOf(message));
  // Read anew, or whatever reached the message during the wait would be undone.
  const stored = await dbService.getMessagebyCreated(message, account);
  // Drops the translation if the message was erased or its text changed meanwhile: a translation
  // of "hi" must not end up under "hello".
  if (stored?.content !== message.content) return;
  const { translatedText } = reply.data;
  await dbService.updateMessagebyId({ ...stored, translatedText }, account);
}

/** The translation service gets to read the text, so this is done only when somebody asks for it. */
async function translate(message: MessageRecord): Promise<void> {
  const { translator } = addresses;
  if (translator) {
    // The text is encoded so that it stays one parameter: "a&b" becomes "a%26b" instead of ending
    // at the "&". On this path nothing is stored.
    openLink(`${translator}?q=${encodeURIComponent(await textOf(message))}`);
    return;
  }
  try {
    await storeTranslation(message);
  } catch (error) {
    toastFailure("Translating a message", error);
  }
}

async function forward(message: MessageRecord): Promise<void> {
  if (message.type !== EMsgTypes.text) return setForwardMessage(message);
  const value = await textOf(message, { forOthers: true });
  // Trimming only decides whether there is anything to send; the text itself keeps its spaces.
  if (value.trim()) showShareModal([{ type: "text", value }], message.conversationId);
}

export interface BubbleActions extends BubblePreview {
  onSelect?(): void;
  onErase?(): void;
  onEdit?(): void;
}

/**
 * Each entry gets the bubble as well, but only info and the three handlers at the end use it.
 * Those three do nothing when their handler wasn't given.
 */
const ACTIONS: Record<ContextAction, (message: MessageRecord, bubble: BubbleActions) => unknown> = {
  copy,
  translate,
  reply: replyMessageView,
  forward,
  info: showMessageInfoModal,
  report: showMessageReportModal,
  select: (_, { onSelect }) => onSelect?.(),
  erase: (_, { onErase }) => onErase?.(),
  edit: (_, { onEdit }) => onEdit?.(),
};

/** Does what was chosen from a message's menu. */
export async function getContextMenuMethods(
  action: ContextAction,
  message: MessageRecord,
  bubble: BubbleActions = {},
): Promise<void> {
  await ACTIONS[action](message, bubble);
}

export interface LongPress extends LongPressedBubble {
  /** The chat is in selection mode. */
  isCheckBoxShow?: boolean;
  /** Gets true to erase the message, false to start selecting with it. */
  onLongPress(erase: boolean): void;
}

/** Opens the overlay of actions over a bubble. */
export function onMessageLongPress(
  message: MessageRecord,
  { isCheckBoxShow, onLongPress, ...bubble }: LongPress,
): void {
  // Selection mode has its own use for a press, and a deleted or undecipherable message gets no
  // overlay.
  if (message.isMsgDeleted || message.isDecryptionFailed || isCheckBoxShow) return;
  // The bubble's fields are spread first, so the ones set below win. Despite its name, pastTenMins
  // follows the editing limit: it is false for a message of 11 minutes and true from 25 hours on.
  // It is worked out once, as the overlay opens.
  emitLocalEvent(EListners.copyTextMessageToolTip, {
    ...bubble,
    isShow: true,
    message,
    pastTenMins: isTooOldToEdit(message),
    onSelect: () => onLongPress(false),
    onErase: () => onLongPress(true),
  });
}

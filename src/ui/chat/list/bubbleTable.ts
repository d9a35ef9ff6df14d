/** Which bubble or notice draws each type of message. */
import type { ComponentType } from "react";
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { hasTrait, type TypeWith } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { ContactMessage } from "../bubbles/ContactMessage";
import type { BubbleProps } from "../bubbles/frame/bubbleProps";
import { GroupLinkMessage } from "../bubbles/GroupLinkMessage";
import { StickerMessage } from "../bubbles/StickerMessage";
import { TextMessage } from "../bubbles/TextMessage";
import { MarketingMessage } from "../intro/MarketingMessage";
import { isErased } from "../message/states";
import { AcceptedCall, MissedCall } from "../notices/CallNotices";
import { DeletedMessageComponent } from "../notices/DeletedMessageComponent";
import {
  BubbleSettingMessage,
  InviteMessage,
  KeyChanged,
  ScreenShotComponent,
} from "../notices/EventNotices";
import { GroupUserEventComponent } from "../notices/GroupUserEventComponent";
import { OfflineLockMessage } from "../notices/OfflineLockMessage";
import { lazyBubble } from "./lazyBubbles";

/**
 * What a row needs to know to place a message: the component that draws it, and flags that are
 * either true or left out. The flags belong to the type of message, so that the row itself needs
 * no list of types.
 */
export interface BubbleKind {
  Bubble: ComponentType<BubbleProps>;
  isCentred?: true;
  /** No gap above it. */
  isFlush?: true;
  /** The newest of these carries the button that clears the chat's notices. */
  isClearable?: true;
}

/**
 * The three helpers build on each other: a plain bubble has no flags, a centred one has one, and a
 * notice adds to a centred one that it can be cleared. An entry that needs `isFlush` spreads a
 * result and adds the flag.
 */
const bubble = (Bubble: BubbleKind["Bubble"]): BubbleKind => ({ Bubble });
const centred = (Bubble: BubbleKind["Bubble"]): BubbleKind => ({ Bubble, isCentred: true });
const notice = (Bubble: BubbleKind["Bubble"]): BubbleKind => ({
  ...centred(Bubble),
  isClearable: true,
});

/**
 * Kept out of the table because being erased is a state of the message, not a type. It has no
 * flags, so an erased notice is neither centred nor offers the button.
 */
const ERASED = bubble(DeletedMessageComponent);

/**
 * The `Record` type demands an entry for each type with the trait "shown": one that is added
 * without a bubble doesn't compile. The table is built once, when the module loads, and must stay
 * so: each call of `lazyBubble` makes a new component and registers its loader, and a new
 * component on every render would make React discard the mounted bubble and its state.
 */
const BUBBLES: Record<TypeWith<"shown">, BubbleKind> = {
  [EMsgTypes.text]: bubble(TextMessage),
  [EMsgTypes.image]: bubble(
    lazyBubble(EMsgTypes.image, () => import("../media/pictures/ImageMessage"), "ImageMessage"),
  ),
  [EMsgTypes.multiImages]: bubble(
    lazyBubble(
      EMsgTypes.multiImages,
      () => import("../media/pictures/MultiImagesMessage"),
      "MultiImagesMessage",
    ),
  ),
  [EMsgTypes.video]: bubble(
    lazyBubble(EMsgTypes.video, () => import("../media/pictures/VideoMessage"), "VideoMessage"),
  ),
  [EMsgTypes.voice]: bubble(
    lazyBubble(EMsgTypes.voice, () => import("../media/voice/VoiceMessage"), "VoiceMessage"),
  ),
  [EMsgTypes.file]: bubble(
    lazyBubble(
      EMsgTypes.file,
      () => import("../media/documents/DocumentMessage"),
      "DocumentMessage",
    ),
  ),
  [EMsgTypes.vemmoMediaFile]: bubble(
    lazyBubble(
      EMsgTypes.vemmoMediaFile,
      () => import("../media/documents/VemmoMediaMessage"),
      "VemmoMediaMessage",
    ),
  ),
  [EMsgTypes.sticker]: bubble(StickerMessage),
  [EMsgTypes.shareContact]: bubble(ContactMessage),
  [EMsgTypes.groupLink]: bubble(GroupLinkMessage),
  [EMsgTypes.missedCall]: centred(MissedCall),
  [EMsgTypes.acceptedCall]: notice(AcceptedCall),
  [EMsgTypes.screenShot]: notice(ScreenShotComponent),
  [EMsgTypes.screenRecording]: notice(ScreenShotComponent),
  [EMsgTypes.addedByQRCode]: notice(InviteMessage),
  [EMsgTypes.sentYouQRCode]: notice(InviteMessage),
  [EMsgTypes.addedByInviteLink]: notice(InviteMessage),
  [EMsgTypes.sentYouInvitationLink]: notice(InviteMessage),
  [EMsgTypes.bubbleMessageSetting]: notice(BubbleSettingMessage),
  [EMsgTypes.offlineLock]: notice(OfflineLockMessage),
  [EMsgTypes.chatLockOnSSMsg]: notice(OfflineLockMessage),
  [EMsgTypes.screenShotProtection]: notice(OfflineLockMessage),
  [EMsgTypes.keyChanged]: { ...centred(KeyChanged), isFlush: true },
  [EMsgTypes.marketing]: { ...bubble(MarketingMessage), isFlush: true },
  [EGroupTypes.CREATE_GROUP]: centred(GroupUserEventComponent),
  [EGroupTypes.ADD_USER]: centred(GroupUserEventComponent),
  [EGroupTypes.REMOVE_USER]: centred(GroupUserEventComponent),
  [EGroupTypes.REJECT_INVITATION]: centred(GroupUserEventComponent),
  [EGroupTypes.ERASED_GROUP_CONVERSATION]: centred(GroupUserEventComponent),
};

/** Undefined for a type that shows nothing. */
export function bubbleKindOf(message: MessageRecord): BubbleKind | undefined {
  // Has to come before the look into the table. An erased image still has its type, and would
  // otherwise be drawn by `ImageMessage`.
  if (isErased(message)) return ERASED;
  // The check also narrows the type to a key of the table, so the lookup can't miss.
  return hasTrait(message.type, "shown") ? BUBBLES[message.type] : undefined;
}

/*
 * Works out which ways of attaching something are offered for a given kind of sending. The kind
 * and the note-to-self flag are first reduced to one place, then the rows are kept whose offeredIn
 * names that place. The result keeps the table's order, and menus.test.ts turns a row's position
 * back into its method, so moving a row changes what a position means.
 */
import type { TextKey } from "@/core/texts";
import { EMsgSendTypes } from "@/wire/enums";

export type SendKind = EMsgSendTypes | "post";

/** "fading": what is sent there disappears. */
type Place = "chat" | "fadingChat" | "noteToSelf" | "fadingNote" | "post";

interface Attachment {
  method: string;
  label: TextKey;
  icon: string;
  offeredIn: readonly Place[];
}

const WITH_OTHERS = ["chat", "fadingChat"] as const;
const ALL_CHATS = [...WITH_OTHERS, "noteToSelf", "fadingNote"] as const;
const EVERYWHERE = [...ALL_CHATS, "post"] as const;

const ATTACHMENTS = [
  { method: "openCamera", label: "CAMERA_OPTION", icon: "Cam", offeredIn: EVERYWHERE },
  { method: "browseImages", label: "IMAGES_OPTION", icon: "Image", offeredIn: EVERYWHERE },
  { method: "browseVideos", label: "VIDEOS_OPTION", icon: "Video", offeredIn: EVERYWHERE },
  { method: "shareContact", label: "CONTACT_OPTION", icon: "Contact", offeredIn: ["chat"] },
  { method: "shareDocument", label: "DOCUMENT_OPTION", icon: "Doc", offeredIn: ALL_CHATS },
  { method: "openStickers", label: "STICKERS_OPTION", icon: "STICKERS", offeredIn: ALL_CHATS },
  { method: "voiceNote", label: "VOICE_NOTE", icon: "ChatAudioMsg", offeredIn: ALL_CHATS },
  { method: "videoNote", label: "VIDEO_NOTE", icon: "ChatVideoMsg", offeredIn: ALL_CHATS },
  {
    method: "fadeMode",
    label: "FADE_MODE",
    icon: "FADE_MODE",
    offeredIn: [...WITH_OTHERS, "fadingNote"],
  },
] as const satisfies readonly Attachment[];

export type AttachmentMethod = (typeof ATTACHMENTS)[number]["method"];

function placeOf(kind: SendKind, isNoteToSelf: boolean): Place {
  const isFading = kind === EMsgSendTypes.bubble;
  // Tested ahead of "post", so the flag wins: "post" with isNoteToSelf true gives "noteToSelf".
  if (isNoteToSelf) return isFading ? "fadingNote" : "noteToSelf";
  if (kind === "post") return "post";
  return isFading ? "fadingChat" : "chat";
}

export function attachmentsFor(kind: SendKind, isNoteToSelf: boolean) {
  const place = placeOf(kind, isNoteToSelf);
  // A plain includes would not compile: on a tuple such as ["chat"] it accepts "chat" but not a
  // Place.
  return ATTACHMENTS.filter(({ offeredIn }) => offeredIn.some((one) => one === place));
}

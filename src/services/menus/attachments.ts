import { EMsgSendTypes } from "@/wire/enums";

const ATTACHMENTS = [
  { method: "openCamera", label: "CAMERA_OPTION", icon: "Cam" },
  { method: "browseImages", label: "IMAGES_OPTION", icon: "Image" },
  { method: "browseVideos", label: "VIDEOS_OPTION", icon: "Video" },
  { method: "shareContact", label: "CONTACT_OPTION", icon: "Contact" },
  { method: "shareDocument", label: "DOCUMENT_OPTION", icon: "Doc" },
  { method: "openStickers", label: "STICKERS_OPTION", icon: "STICKERS" },
  { method: "voiceNote", label: "VOICE_NOTE", icon: "ChatAudioMsg" },
  { method: "videoNote", label: "VIDEO_NOTE", icon: "ChatVideoMsg" },
  { method: "fadeMode", label: "FADE_MODE", icon: "FADE_MODE" },
] as const;

export type AttachmentMethod = (typeof ATTACHMENTS)[number]["method"];
export type SendKind = EMsgSendTypes | "post";

const PICTURE_SOURCES = 3;

function allBut(...left: AttachmentMethod[]) {
  return ATTACHMENTS.filter(({ method }) => !left.includes(method));
}

export function attachmentsFor(kind: SendKind, isNoteToSelf: boolean) {
  if (kind === EMsgSendTypes.bubble) return allBut("shareContact");
  if (isNoteToSelf) return allBut("shareContact", "fadeMode");
  return kind === "post" ? ATTACHMENTS.slice(0, PICTURE_SOURCES) : allBut();
}

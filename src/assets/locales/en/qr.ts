/** QR codes: one's own, a group's, the camera that reads them, and the check of a chat's key. */
export const qr = {
  QUON_CARD: "Quon card",
  CARD_WITH_PICTURE: "Card with your picture",
  QR_CODE_OF: "QR code of {0}, Quon {1}",
  QR_CODE_OF_GROUP: "QR code of the group {0}",
  GROUP_QR_CODE_DESC: "Whoever scans this code can see the group and ask to join.",
  QR_CODE_NOT_LOADED: "Couldn’t get your QR code. Check your connection.",
  RESET_QR_CODE: "Replace this QR code",
  NEW_QR_CODE_IN: "You can replace this code in {0}",
  TO_ADD_A_CONTACT: "This adds them to your contacts.",

  SCAN_A_YARVO_QR_CODE: "Scan a Yarvo QR code",
  SCANNING: "Scanning…",
  SCAN_AGAIN: "Scan again",
  SCAN_QR_FROM_PHOTO: "Choose a photo",
  TURN_ON_CAMERA: "Turn on the camera",
  INVALID_QR: "There’s no QR code in this photo that can be read.",
  NOT_A_YARVO_CODE: "This isn’t a Yarvo QR code.",
  CODE_LEADS_NOWHERE: "This code leads nowhere. Ask for a new one.",

  ENCRYPTION_PAGE: "Verify encryption",
  FRIEND_ENCRYPTION_DESCRIPTION:
    "Compare these numbers with the ones on the phone of Quon {0}, or scan the code there. If they match, only the two of you can read your messages.",
  ENCRYPTION_CODE: "Code of this chat’s encryption",
  NO_KEY_YET: "There’s no key with this person yet. Write to them first.",
  SCAN: "Scan",
  ENCRYPTION_MATCHES: "The codes match",
  ENCRYPTION_DIFFERS: "The codes don’t match",

  WELCOME_TO_YOUR: "This is your Quon",
  END_TO_END_ENCRYPTED_TEXTING:
    "Your Quon is yours alone, works in every country and needs no phone number. One-to-one messages are end-to-end encrypted.",
  TO_START_COMMUNICATING_PRIVATELY: "Then you can write to each other.",
  SELECT_DIFFERENT_YARVO: "Choose another Quon",
} as const;

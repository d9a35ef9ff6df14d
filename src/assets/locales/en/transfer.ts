/**
 * Supplies the English wording for file transfers that fail, worded by what the person can do
 * next. A lost connection or a full phone asks for another try, while a damaged or unavailable
 * file has to be asked for again, since trying again wouldn't mend it.
 */
export const transfer = {
  TRANSFER_OFFLINE: "The server can’t be reached. Check your connection and try again.",
  TRANSFER_BROKEN: "The transfer broke off. Check your connection and try again.",
  NOTHING_SENT_DISK_FULL:
    "Nothing was sent: there isn’t enough room on your phone. Free some space and try again.",
  TRANSFER_DISK_FULL: "There’s no room for this file on your phone. Free some space and try again.",
  TRANSFER_UNREADABLE: "This file is damaged and can’t be opened. Ask for it again.",
  TRANSFER_FILE_MISSING: "This file is no longer on your phone.",
  MEDIA_NOT_AVAILABLE: "This file is no longer available. Ask for it again.",
  COMPANION_NOT_INSTALLED: "This file opens in Vemmo. Yarvo can’t open Vemmo here.",
};

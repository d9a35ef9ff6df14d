/*
 * Gathers the operations for sending, changing and announcing messages into one object, so that
 * callers need a single import.
 */
import { getPendingMediaUpdatesAndProcessThem } from "../files/localFiles";
import { addEditMessage } from "./edit";
import * as inviteBanners from "./inviteBanners";
import * as notices from "./notices";
import { undoRefusedEvent } from "./refused";
import { addBubbleSetting, addMessage } from "./send";
import * as serverDeletes from "./serverDeletes";
import { sendMessage, sendText } from "./text";
import * as uploads from "./uploads";
import * as viewOnce from "./viewOnce";

/**
 * A spread takes in all that its module exports, so a new export shows up here unasked, and a
 * later spread wins over an equal name.
 */
export const sendOperations = {
  sendText,
  sendMessage,
  addMessage,
  addBubbleSetting,
  addEditMessage,
  undoRefusedEvent,
  getPendingMediaUpdatesAndProcessThem,
  emitSingleMessageDeleteMessageArray: notices.emitDeleteForMeMessageArray,
  ...inviteBanners,
  ...notices,
  ...serverDeletes,
  ...uploads,
  ...viewOnce,
};

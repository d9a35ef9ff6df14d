/*
 * Gathers the upload, download and send-to-many functions in one object, which has to satisfy
 * `MediaEngine` as a whole.
 */
import type { MediaEngine } from "../engines";
import { onDecrypt, onDownload } from "./download";
import { sendMediaMessageToMultipleUsers, sendVemmoFileToMultipleUsers } from "./sendToMany";
import { discard, upload } from "./upload";

export const engine: MediaEngine = {
  upload,
  discard,
  onDownload,
  onDecrypt,
  sendMediaMessageToMultipleUsers,
  sendVemmoFileToMultipleUsers,
};

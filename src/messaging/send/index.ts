import * as conversations from "./conversations";
import { addEditMessage } from "./edit";
import { ensureConversation, ensureLocalConversation, recheckConversation } from "./establish";
import * as inviteBanners from "./inviteBanners";
import * as notices from "./notices";
import * as push from "./push";
import { addBubbleSetting, addMessage } from "./send";
import * as serverDeletes from "./serverDeletes";
import { sendMessage, sendText } from "./text";
import * as uploads from "./uploads";
import * as viewOnce from "./viewOnce";

export const sendOperations = {
  sendText,
  sendMessage,
  addMessage,
  addBubbleSetting,
  addEditMessage,
  ensureConversation,
  ensureLocalConversation,
  recheckConversation,
  emitSingleMessageDeleteMessageArray: notices.emitDeleteForMeMessageArray,
  ...conversations,
  ...inviteBanners,
  ...notices,
  ...push,
  ...serverDeletes,
  ...uploads,
  ...viewOnce,
};

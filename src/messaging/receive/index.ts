import { startProcessingMessagesFromBackground } from "./batch/background";
import { processAllMessages, startProcessingMessages } from "./batch/offlineBatch";
import { checkFriend } from "./decrypt";
import { emitDeliveryMessage, emitMessageDeliveryReport } from "./deliveryReports";
import { chatConfigEventReceived } from "./dispatcher";
import { emitSeenMessageEvent } from "./readSync";

export const receiveOperations = {
  chatConfigEventReceived,
  processAllMessages,
  startProcessingMessages,
  startProcessingMessagesFromBackground,
  checkFriend,
  emitSeenMessageEvent,
  emitDeliveryMessage,
  emitMessageDeliveryReport,
};

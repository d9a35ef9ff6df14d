import { earlierTurnsEnded } from "../arrivals/turns";
import { emitSeenMessageEvent } from "../telling/readSync";
import { startProcessingMessagesFromBackground } from "./batch/background";
import { processAllMessages, startProcessingMessages } from "./batch/offlineBatch";
import { chatConfigEventReceived } from "./dispatcher";
import { checkFriend } from "./pair/decrypt";
import { emitDeliveryMessage, emitMessageDeliveryReport } from "./pair/deliveryReports";

export const receiveOperations = {
  chatConfigEventReceived,
  processAllMessages,
  startProcessingMessages,
  startProcessingMessagesFromBackground,
  checkFriend,
  earlierTurnsEnded,
  emitSeenMessageEvent,
  emitDeliveryMessage,
  emitMessageDeliveryReport,
};

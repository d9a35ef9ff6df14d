/*
 * Gathers the entry points for taking in messages and for telling others what was delivered or
 * seen into one object, so that callers needn't import the modules behind them.
 */
import { earlierTurnsEnded } from "../arrivals/order";
import { emitSeenMessageEvent } from "../telling/readSync";
import { startProcessingMessagesFromBackground } from "./batch/background";
import { processAllMessages } from "./batch/offlineBatch";
import { chatConfigEventReceived } from "./dispatcher";
import { emitDeliveryMessage, emitMessageDeliveryReport } from "./pair/deliveryReports";

export const receiveOperations = {
  chatConfigEventReceived,
  processAllMessages,

  startProcessingMessagesFromBackground,

  earlierTurnsEnded,
  emitSeenMessageEvent,
  emitDeliveryMessage,
  emitMessageDeliveryReport,
};

/*
 * Gathers what the rest of the app may use of the transport. Most of it is passed on by name,
 * while the ciphers and the socket calls are also bundled into two objects, built once when the
 * module loads.
 */
import { decryptMessage, encryptMessage, generateDecryptedMessage } from "./crypto/ciphers";
import * as keys from "./crypto/keys";
import * as textForms from "./crypto/textForms";
import { listenSocketEvent, removeSocketEvent } from "./incoming/subscriptions";
import { askServer, emitAndWait, emitSocketEvent, getUserDevice } from "./outgoing/emit";
import {
  decodeIfBase64,
  emitMediasoupSocketEvent,
  generatRandomSecretKey,
  mediasoupListenSocketEvent,
  mediasoupRemoveSocketEvent,
} from "./uncalled";

export { endHold, holdOffline, startSocketEventListner, startSocketListner } from "./commands";
export {
  closeSocket,
  disconnectSocket,
  InitSocket,
  initSocket,
  reconnect,
} from "./connection/owner";
export { updateSocket } from "./connection/status";
export { CipherError } from "./crypto/ciphers";
export {
  conversationsMerged,
  earlierListsMerged,
  processConversations,
} from "./incoming/conversations";
export { recallFeatureLists } from "./incoming/featureFlags";
export { getMessageCount, socketInitProcess } from "./incoming/heartbeat";
export { storeMediaSession } from "./incoming/serverSettings";
export { SocketDownError } from "./link/link";
export { nativeHelper } from "./nativeHelper";
export { createBufferedSocketEmitter, createBurstCollector } from "./outgoing/bufferedDelete";
export { endWithAccount } from "./outgoing/emit";
export { NEWS_LIFE_MS, REVERSE_PIN_EVENTS } from "./outgoing/keeping";
export { commitAndTell, sendReleased } from "./outgoing/outbox";
export { momentOfArrival, noteWipeElsewhere, wasErasedUntold } from "./outgoing/untold";

export { ReconnectSocket } from "./uncalled";

/**
 * The spreads make every export of the two modules a member, so a new export there appears here by
 * itself. Where names coincide the later entry wins: `textForms` over `keys`, and the last two
 * over both.
 */
export const cryptoService = {
  encryptMessage,
  decryptMessage,
  generateDecryptedMessage,
  ...keys,
  ...textForms,
  decodeIfBase64,
  generatRandomSecretKey,
};

/**
 * `listenSocketEvent` replaces an event's subscribers and `removeSocketEvent` drops them all, so
 * two users of one event would silence each other. `addSubscriber`, which does add, isn't offered
 * here.
 */
export const socketService = {
  emitSocketEvent,
  emitAndWait,
  askServer,
  getUserDevice,
  listenSocketEvent,
  removeSocketEvent,
  emitMediasoupSocketEvent,
  mediasoupListenSocketEvent,
  mediasoupRemoveSocketEvent,
};

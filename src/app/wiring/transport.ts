/*
 * Connects the transport with the rooms that handle its events. The database gets the means to
 * emit and to tell what was read, the transport gets its handlers, and only then are the listeners
 * started. Group and sticker work is passed through their engines, so those modules aren't
 * imported here.
 */
import { inBackground } from "@/core/debugLog";
import { provideDbPorts } from "@/db/ports";
import { messagesService } from "@/messaging";
import { groupEngine, stickerEngine } from "@/messaging/engines";
import { tellRead } from "@/messaging/telling/readSync";
import { followOrders } from "@/services/retention/selfDestruct";
import {
  applyAndroidScreenShotBlockAccess,
  setAndroidScreenSecure,
} from "@/services/security/screenCapture";
import { handleGroupCategoriesLocalized } from "@/services/server/groupCategories";
import { removeSpecificDevice, settleOtherDevices } from "@/services/session/devices";
import { followConnection } from "@/services/session/serverCopy";
import { leaveEndedSession, leaveUnlinkedDevice } from "@/services/session/signOut";
import {
  recallFeatureLists,
  socketService,
  startSocketEventListner,
  startSocketListner,
} from "@/transport";
import { provideTransportPorts } from "@/transport/ports";

/** Says who gets each server event, and lets the socket take commands. It doesn't connect. */
export function wireTransport(): void {
  // Taken off the service, so it must work without `socketService` as its `this`.
  const { emitSocketEvent } = socketService;
  provideDbPorts({ emitSocketEvent, tellRead });
  // The messaging service is spread first, so a handler named below it wins over one of the same
  // name in the service.
  provideTransportPorts({
    ...messagesService,
    // `ask` hands over the group engine, and its result is returned, so the transport can wait for
    // the event to be handled.
    processGroupListener: (event) =>
      groupEngine.ask((groups) => groups.processGroupListener(event)),
    processGroupMessages: (batch) =>
      groupEngine.ask((groups) => groups.processGroupMessages(batch)),
    downloadPendingMarketingMessages: () =>
      stickerEngine.ask((stickers) => stickers.downloadPendingMarketingMessages()),
    handleGroupCategoriesLocalized,
    // Replaces the plain `followConnection` with one that also looks for orders and for other
    // devices on each call.
    followConnection(openedAt) {
      // Not awaited, like the device check below it, so neither holds up `followConnection`. Only
      // the result of that last call goes back to the transport.
      void followOrders();
      inBackground("Looking for the account's other devices", settleOtherDevices());
      return followConnection(openedAt);
    },
    followOrders,
    leaveUnlinkedDevice,
    leaveEndedSession,
    removeSpecificDevice,
    applyAndroidScreenShotBlockAccess,
    setAndroidScreenSecure,
  });
  // These come after the ports are filled, so that an event finds its handler in place.
  recallFeatureLists();
  startSocketListner();
  startSocketEventListner();
}

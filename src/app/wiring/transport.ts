import { provideCorePorts } from "@/core/corePorts";
import { dbService } from "@/db";
import { provideDbPorts } from "@/db/ports";
import { messagesService } from "@/messaging";
import {
  applyAndroidScreenShotBlockAccess,
  setAndroidScreenSecure,
} from "@/services/security/screenCapture";
import { handleGroupCategoriesLocalized } from "@/services/server/groupCategories";
import { removeSpecificDevice } from "@/services/session/devices";
import { signoutProcess } from "@/services/session/signOut";
import { socketService, startSocketEventListner, startSocketListner } from "@/transport";
import { provideTransportPorts } from "@/transport/ports";

/** Says who gets each server event, and lets the socket take commands. It doesn't connect. */
export function wireTransport(): void {
  const { emitSocketEvent } = socketService;
  provideCorePorts({ db: dbService });
  provideDbPorts({ emitSocketEvent });
  provideTransportPorts({
    ...messagesService,
    handleGroupCategoriesLocalized,
    signoutProcess: (isDeleteData) => signoutProcess({ isDeleteData }),
    removeSpecificDevice,
    applyAndroidScreenShotBlockAccess,
    setAndroidScreenSecure,
  });
  startSocketListner();
  startSocketEventListner();
}

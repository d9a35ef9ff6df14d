/*
 * Unlinks a device by a sign-out event over the socket, then a server request, then deletion of
 * the local row.
 */
import { apiService } from "@/api";
import { requireCurrentUser } from "@/core/account";
import { showMessage } from "@/core/alerts";
import { logFailure } from "@/core/debugLog";
import { isSocketConnected } from "@/core/state/socket";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { socketService } from "@/transport";

/** Signs a linked device out, now or when it is next seen. Waits for a connection, however long. */
export async function removeLinkedDevice(deviceUdid: string): Promise<void> {
  // Read before the wait, so the local deletion still names this account if another is current by
  // then.
  const account = requireCurrentUser();
  if (!isSocketConnected()) showMessage(translateText("CHANGES_WHEN_ONLINE"), "neutral");
  await new Promise((resolve) =>
    socketService.emitSocketEvent("logoutUser", { deviceUdid, from: account }, resolve),
  );
  try {
    await apiService.removeSecondaryDevice({ Key: deviceUdid });
    // Reached only if the server request didn't throw; otherwise the row stays.
    await dbService.deleteDeviceByUDID(deviceUdid, account);
  } catch (error) {
    // Not rethrown, so callers see the promise resolve after a failure too.
    logFailure("Removing a device", error);
  }
}

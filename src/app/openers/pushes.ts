/** What pushes and tapped notifications lead to. Their data comes from outside: all of it is text. */

import * as z from "zod/mini";
import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import { onAccountLeft } from "@/core/corvel";
import { inBackground, writeLogToFile } from "@/core/debugLog";
import { callEngine } from "@/core/engines/calls";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { noteEntry, noteTap } from "@/core/state/chatInFront";
import { isSocketConnected } from "@/core/state/socket";
import { device } from "@/device";
import { checkPushClicked } from "@/messaging/control/notices/tappedPush";
import { processDeviceChanged } from "@/messaging/control/ownDevices/accounts";
import { mayFollowNow } from "@/services/links/launch";
import { unlockIfWaived } from "@/services/lock/lock";
import { socketInitProcess } from "@/transport";
import { EConvoType } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { parseJson, recordFrom } from "@/wire/json";
import { checked } from "@/wire/socket/shapes";

/** Lets the socket connect, and the call engine answer by itself if it can. */
const ACCEPT_CALL_AFTER_MS = 2000;

const pushShape = z.object({ data: z.record(z.string(), z.string()) });

async function handleForegroundPush(message: unknown): Promise<void> {
  const data = checked(pushShape, message)?.data;
  // The server itself tells a device that is connected. The push may have waited for days, in which
  // the account has come back.
  if (data?.type !== EConvoType.DEVICE_CHANGED || isSocketConnected()) return;
  const isDeleteData = data.isDeleteData === "true";
  await processDeviceChanged({ ...data, from: data._from, to: data._to, isDeleteData });
}

/**
 * Keeps a call that rings while the app is away for its next start. One for an account that has left this phone would
 * name its caller here, even after an erasure.
 */
function handleBackgroundPush(message: unknown): void {
  const data = checked(pushShape, message)?.data;
  if (data?.type !== "call" || !data.from || data.to !== currentUserNumber()) return;
  const call = {
    from: data.from,
    name: data.callerName || data.name || "",
    imageUrl: data.callerProfileImage || "",
    isAudioCall: data.isAudioCall === "true",
    id: data.id || data.callId || "",
  };
  prefs.PENDING_CALL_DATA.set(call);
}

export function resumePendingCall(): void {
  const { from } = prefs.PENDING_CALL_DATA.get();
  const isAccepted = prefs.CALL_ACCEPTED_VIA_CALLKIT.get();
  prefs.PENDING_CALL_DATA.remove();
  prefs.CALL_ACCEPTED_VIA_CALLKIT.remove();
  if (!from || !isAccepted) return;
  setTimeout(() => {
    callEngine.tell("Accepting a call", (calls) => calls.acceptedV2(textFrom(from)));
  }, ACCEPT_CALL_AFTER_MS);
}

/** Notes where the stored tap leads; the chat opens once the lock has. Each tap is taken once. */
export function resumeTappedNotification(): void {
  const stored = prefs.onNotificationOpenedApp.get();
  if (!stored) return;
  const data = checked(pushShape, parseJson(stored))?.data;
  prefs.onNotificationOpenedApp.remove();
  if (!data) {
    writeLogToFile("Dropped a malformed notification");
    return;
  }

  if (data.caller) socketInitProcess();
  if (data.pushToken) noteTap(data.pushToken, data.chatId ?? "");
}

/** An unlock opens the tapped chat. Where the chats show already, it may be over: a quick PIN comes ahead of the tap. */
async function openTappedChat(): Promise<void> {
  // Without a lock, modals are still open, and would lie over the chat. It waits under a filled one.
  emitLocalEvent(EListners.closeAllModals, "filled");
  if (mayFollowNow()) await checkPushClicked();
  else await unlockIfWaived();
}

/** The tap is stored first, so that a start which is cut short can take it up again. */
export function checkIfNotificationOpened(message: unknown): void {
  writeLogToFile("App opened from push notification");
  prefs.onNotificationOpenedApp.set(JSON.stringify(message ?? null));
  globalState.backgroundTime = null;
  resumeTappedNotification();
  if (globalState.setPushId) inBackground("Opening the tapped chat", openTappedChat());
}

function takePush(data: unknown): void {
  inBackground("Following a push", handleForegroundPush({ data }));
  if (device.appState.current() === "background") handleBackgroundPush({ data });
}

/** A tapped notice for an account that isn't signed in leads nowhere. */
async function takeTap(): Promise<void> {
  const data = await device.notifications.takeTapped();
  if (recordFrom(data).to === currentUserNumber()) checkIfNotificationOpened({ data });
}

/** Once, at start-up, which a tap may have caused. */
export function listenForPushes(): void {
  // Earlier releases kept a name and a token of each tap, for nobody.
  prefs.clickedNotificationData.remove();
  const followTap = () => inBackground("Following a tapped notification", takeTap());
  device.notifications.onPush(takePush);
  device.notifications.onTapped(() => {
    noteEntry();
    followTap();
  });
  onAccountLeft(() => {
    globalState.setPushId = null;
  });
  followTap();
}

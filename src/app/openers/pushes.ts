/** What pushes and tapped notifications lead to. Their data comes from outside: all of it is text. */
import * as z from "zod/mini";
import { inBackground, writeLogToFile } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefService } from "@/core/prefs";
import { processDeviceChanged } from "@/messaging/control/ownDevices/accounts";
import { checkIfNotificationOpened as noteTappedCall } from "@/services/links/notificationTap";
import { unlockIfWaived } from "@/services/security/lock";
import { socketInitProcess } from "@/transport";
import { EConvoType } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { parseJson, recordFrom } from "@/wire/json";
import { checked } from "@/wire/socket/shapes";
import { lifecyclePorts } from "../lifecycle/ports";

const TAPPED_KEY = "onNotificationOpenedApp";
const TAPS_BY_CHAT_KEY = "clickedNotificationData";
const PENDING_CALL_KEY = "PENDING_CALL_DATA";
const CALL_ACCEPTED_KEY = "CALL_ACCEPTED_VIA_CALLKIT";
/** Lets the socket connect, and the call engine answer by itself if it can. */
const ACCEPT_CALL_AFTER_MS = 2000;

const pushShape = z.object({ data: z.record(z.string(), z.string()) });

export async function handleForegroundPush(message: unknown): Promise<void> {
  const data = checked(pushShape, message)?.data;
  if (data?.type !== EConvoType.DEVICE_CHANGED) return;
  const isDeleteData = data.isDeleteData === "true";
  await processDeviceChanged({ ...data, from: data._from, to: data._to, isDeleteData });
}

/** Keeps a call that rings while the app is away for its next start. */
export function handleBackgroundPush(message: unknown): void {
  const data = checked(pushShape, message)?.data;
  if (data?.type !== "call" || !data.from) return;
  const call = {
    from: data.from,
    name: data.callerName || data.name || "",
    imageUrl: data.callerProfileImage || "",
    isAudioCall: data.isAudioCall === "true",
    id: data.id || data.callId || "",
  };
  prefService.setSetting(PENDING_CALL_KEY, JSON.stringify(call));
}

export function resumePendingCall(): void {
  const { from, isAudioCall } = recordFrom(prefService.getSetting(PENDING_CALL_KEY));
  const isAccepted = prefService.getSetting(CALL_ACCEPTED_KEY) === "true";
  prefService.removeSettings([PENDING_CALL_KEY, CALL_ACCEPTED_KEY]);
  if (!from || !isAccepted) return;
  setTimeout(() => {
    if (!globalState.answerdCall)
      lifecyclePorts.calls?.acceptedV2(textFrom(from), isAudioCall === true);
  }, ACCEPT_CALL_AFTER_MS);
}

/** Notes where the stored tap leads; the chat opens once the lock has. Each tap is taken once. */
export function resumeTappedNotification(): void {
  const stored = prefService.getSetting(TAPPED_KEY);
  if (!stored) return;
  const data = checked(pushShape, parseJson(stored))?.data;
  if (data) noteTappedCall();
  prefService.removeSetting(TAPPED_KEY);
  if (!data) {
    writeLogToFile("Dropped a malformed notification");
    return;
  }

  if (data.caller) socketInitProcess();
  if (data.pushToken) globalState.setPushId = data.pushToken;
  if (data.chatId) {
    const taps = { ...recordFrom(prefService.getSetting(TAPS_BY_CHAT_KEY)), [data.chatId]: data };
    prefService.setSetting(TAPS_BY_CHAT_KEY, JSON.stringify(taps));
  }
}

/** Stored first, so that a start which is cut short can take it up again. */
export function checkIfNotificationOpened(message: unknown): void {
  writeLogToFile("App opened from push notification");
  prefService.setSetting(TAPPED_KEY, JSON.stringify(message ?? null));
  globalState.backgroundTime = null;
  resumeTappedNotification();
  if (globalState.setPushId) inBackground("Unlocking without the PIN", unlockIfWaived());
}

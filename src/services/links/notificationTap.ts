import { getAccurateTime } from "@/core/clock";
import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { callState } from "@/core/state/calls";
import { numberFrom, textFrom } from "@/wire/fields";
import { isRecord, parseJson, recordFrom } from "@/wire/json";

const STILL_RINGING_MS = 50_000;

/** Notes which chat or call a tapped notification leads to. */
export function checkIfNotificationOpened(): void {
  const stored = prefs.onNotificationOpenedApp.get();
  if (!stored) return;
  const push = parseJson(stored);
  if (!isRecord(push)) {
    prefs.onNotificationOpenedApp.remove();
    return;
  }

  const { caller, dateAdded, pushToken } = recordFrom(push.data);
  if (caller) {
    const isRinging = getAccurateTime() - numberFrom(dateAdded) < STILL_RINGING_MS;
    if (!(isRinging && corvelService.get().pinDisabled)) callState.set({ isFromCallPush: true });
  }
  if (push.messageId) globalState.setPushId = textFrom(pushToken) || null;
}

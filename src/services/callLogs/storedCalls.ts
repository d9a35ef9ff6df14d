/** The ended calls that the app and the device's call service have noted, for every account, until they are logged and told. */

import { currentUserNumber } from "@/core/account";
import { prefs } from "@/core/prefs";
import { type RecordOf, readFields, textFrom, timeFrom, userNumberFrom } from "@/wire/fields";
import { isOn, recordFrom } from "@/wire/json";

const FIELDS = {
  id: textFrom,
  status: textFrom,
  isOutgoing: isOn,
  isAudioCall: isOn,
  isLost: isOn,
  from: userNumberFrom,
  to: userNumberFrom,
  startTime: timeFrom,
  duration: recordFrom,
};

export type NativeCallRecord = RecordOf<typeof FIELDS>;

export function readStoredCalls(): NativeCallRecord[] {
  return prefs.callLogData.get().map((entry) => readFields(FIELDS, recordFrom(entry)));
}

/** The other party; null for a call of another account. */
export function resolveStoredCallLogFriendId(
  { isOutgoing, from, to }: Pick<NativeCallRecord, "isOutgoing" | "from" | "to">,
  account = currentUserNumber(),
): string | null {
  const [own, other] = isOutgoing ? [from, to] : [to, from];
  if (!other || other === account) return null;
  return !own || own === account ? other : null;
}

/** The other entries stay exactly as they were written. */
export function removeStoredCallLogs(ids: readonly (string | number)[]): void {
  const removed = new Set(ids.map(String));
  const entries = prefs.callLogData.get();
  const kept = entries.filter((entry) => !removed.has(textFrom(recordFrom(entry).id)));
  if (kept.length === entries.length) return;
  if (kept.length > 0) prefs.callLogData.set(kept);
  else prefs.callLogData.remove();
}

/** For an account that leaves the device or loses its calls. Those of other accounts stay for them. */
export function removeOwnStoredCalls(account = currentUserNumber()): void {
  const own = readStoredCalls().filter((call) => resolveStoredCallLogFriendId(call, account));
  removeStoredCallLogs(own.map(({ id }) => id));
  // They name people, whom a full disk would keep.
  if (!prefs.callLogData.isStored()) prefs.callLogData.erase();
}

import { requireCurrentUser } from "@/core/account";
import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { type DetailChange, emitUserDetail } from "@/messaging/control/friends/privacy";

/**
 * For a change that friends must hear of. Whatever cuts it short, the next start tells them how the
 * account stands. Rejects as `change` does, which gives false when nothing has changed.
 */
export async function changeAndTellFriends(
  change: () => Promise<unknown>,
  updatedBy: string,
  profile?: DetailChange["profile"],
): Promise<void> {
  const isTold = prefs.EMIT_APP_VERSION_V8.of(requireCurrentUser());
  isTold.remove();
  if ((await change()) === false) return;
  const told = emitUserDetail({ updatedBy, profile }).then(() => isTold.set(true));
  await tolerate("Telling the friends of a change", told);
}

import { isUndecided } from "@/api/undecided";
import { requireCurrentUser } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { inBackground, tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { type DetailChange, emitUserDetail } from "@/messaging/control/friends/privacy";
import { followServer } from "./serverCopy";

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
  const isSameAccount = watchAccount();
  const pictureNow = () => corvelService.get().imageUrl ?? "";
  const before = pictureNow();
  const tell = (news: DetailChange) => emitUserDetail(news).then(() => isTold.set(true));
  /** The server may have the change, though its answer was lost. */
  async function tellWhatHolds(): Promise<void> {
    await followServer();
    if (!isSameAccount()) return;
    // Without the small picture of a new one, friends would go on seeing the old.
    await tell({ updatedBy, profile: pictureNow() === before ? undefined : profile });
  }
  try {
    if ((await change()) === false) return;
  } catch (error) {
    if (isUndecided(error)) inBackground("Asking what has been saved", tellWhatHolds());
    throw error;
  }
  await tolerate("Telling the friends of a change", tell({ updatedBy, profile }));
}

import { askOnceReachable, isUndecided } from "@/api/undecided";
import { requireCurrentUser } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { inBackground, tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { type DetailChange, emitUserDetail } from "@/messaging/friends/ownDetails";
import { followServer } from "./serverCopy";

const toldPref = () => prefs.EMIT_APP_VERSION_V8.of(requireCurrentUser());

const changes = { begun: 0, ended: 0 };

/** A change that began while the friends were being told is still owed to them. */
async function tell(news: DetailChange): Promise<void> {
  const isTold = toldPref();
  const { ended } = changes;
  await emitUserDetail(news);
  if (changes.begun === ended) isTold.set(true);
}

/** Tells the friends how the account stands, if a change was cut short before they heard of it. */
export async function tellFriendsWhatIsOwed(): Promise<void> {
  if (!toldPref().get()) await tell({ updatedBy: "newAppVersionUpdatedV2" });
}

/**
 * For a change that friends must hear of. Whatever cuts it short, the account's next start or return tells
 * them how it stands. Settles as `change` does, which gives false when nothing has changed.
 */
export async function changeAndTellFriends<Result>(
  change: () => Promise<Result>,
  updatedBy: string,
  profile?: DetailChange["profile"],
): Promise<Result> {
  toldPref().remove();
  changes.begun += 1;
  const isSameAccount = watchAccount();
  const pictureNow = () => corvelService.get().imageUrl ?? "";
  const before = pictureNow();
  /** The server may have the change, though its answer was lost. */
  async function tellWhatHolds(): Promise<void> {
    await followServer();
    if (!isSameAccount()) return;
    // Without the new picture's thumbnail, friends would go on seeing the old picture.
    await tell({ updatedBy, profile: pictureNow() === before ? undefined : profile });
  }
  let result: Result;
  try {
    result = await change();
  } catch (error) {
    if (isUndecided(error)) {
      inBackground("Asking what has been saved", askOnceReachable(tellWhatHolds));
    }
    throw error;
  } finally {
    changes.ended += 1;
  }
  // After a switch of accounts, the friends would hear of this in another account's name.
  if (result !== false && isSameAccount()) {
    await tolerate("Telling the friends of a change", tell({ updatedBy, profile }));
  }
  return result;
}

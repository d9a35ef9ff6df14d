import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { createKeyedQueue } from "@/core/async/serial";
import { type Corvel, corvelService } from "@/core/corvel";
import { conversationsMerged } from "@/transport";
import { textFrom } from "@/wire/fields";
import { isOn } from "@/wire/json";
import { filledIn, permissionsIn } from "../friends/changes";

/** Repeats on this device a change that `account` made on another. */
export type OwnChange = (change: Record<string, unknown>, account: string) => Promise<unknown>;

const inArrivalOrder = createKeyedQueue();

/** The last change wins, and one that is still waiting when its account leaves isn't applied. */
export async function inOrderOfChanges(
  apply: (account: string) => Promise<unknown>,
): Promise<void> {
  const account = requireCurrentUser();
  await inArrivalOrder(account, async () => {
    await conversationsMerged();
    if (account === currentUserNumber()) await apply(account);
  });
}

/** Copies permissions, name, hiding flags and picture onto the account's record; never its keys. */
export async function takeOverPrivacy(given: Record<string, unknown>): Promise<void> {
  const changes: Corvel = { ...permissionsIn(given), ...filledIn({ userName: given.userName }) };
  if ("hideDS" in given) changes.hideDS = isOn(given.hideDS);
  if ("hideQuon" in given) changes.hideQuon = isOn(given.hideQuon);
  if ("callingMedium" in given) changes.callingMedium = textFrom(given.callingMedium);

  const isRemoved = isOn(given.isProfileRemoved);
  if (isRemoved || "imageUrl" in given) {
    const imageUrl = isRemoved ? "" : textFrom(given.imageUrl);
    if (imageUrl !== textFrom(corvelService.get().imageUrl)) {
      Object.assign(changes, { imageUrl, thumbLocalUrl: "" });
    }
  }
  await corvelService.set(changes);
}

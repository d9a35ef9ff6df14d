import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { createKeyedQueue } from "@/core/async/serial";
import { corvelService } from "@/core/corvel";
import { conversationsMerged } from "@/transport";
import { textFrom } from "@/wire/fields";
import { controlPorts } from "../ports";

/** Repeats on this device a change that `account` made on another. */
export type OwnChange = (change: Record<string, unknown>, account: string) => Promise<unknown>;

const inArrivalOrder = createKeyedQueue();

/** Changes take turns, so the last one wins. A change that still waits when its account leaves isn't applied. */
export async function inOrderOfChanges(
  apply: (account: string) => Promise<unknown>,
): Promise<void> {
  const account = requireCurrentUser();
  await inArrivalOrder(account, async () => {
    await conversationsMerged();
    if (account === currentUserNumber()) await apply(account);
  });
}

/**
 * For a setting that the server keeps: the event only says that it has changed. If the events
 * carried the values, two devices that change it at once would swap their choices, and an old copy
 * could switch a protection off.
 */
export const askServer: OwnChange = () => controlPorts.followOtherDevice();

/**
 * Another device has changed the account's permissions, name, hiding flags or picture. Its copy of them may
 * have waited for days, so the server is asked how they stand.
 */
export async function followPrivacy({ callingMedium }: Record<string, unknown>): Promise<void> {
  // Only the devices know the calling medium.
  if (callingMedium) await corvelService.set({ callingMedium: textFrom(callingMedium) });
  await controlPorts.followOtherDevice();
}

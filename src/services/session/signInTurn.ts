import { createKeyedQueue } from "@/core/async/serial";
import { type Corvel, corvelService } from "@/core/corvel";
import { dbStorage } from "@/db";
import { forgetTyped } from "../erasing/cutShort";

const inTurn = createKeyedQueue();

/**
 * For whatever makes an account the current one. Of two at once, one might end with its name beside the other's
 * record and token, and the PIN of the one would open the chats of the other.
 */
export const inSignInTurn = <Result>(open: () => Promise<Result>): Promise<Result> =>
  inTurn("sign-in", open);

/**
 * The one way in which an account becomes the current one: with its record, at once. An order to erase may come at any
 * time, and what the sign-in wrote after it would bring the account's secrets back.
 */
export async function makeCurrent(account: string, record: Corvel): Promise<void> {
  // A kill amid a sign-out may have left it, and a later start would erase what has come since.
  const forgotten = forgetTyped(account);
  const saved = corvelService.set({ ...record, reverseTypedAt: null });
  await Promise.all([dbStorage.setCurrentUserNumber(account), saved, forgotten]);
}

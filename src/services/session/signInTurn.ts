import { createKeyedQueue } from "@/core/async/serial";
import { type Corvel, corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { noteNewcomer } from "@/core/knownAccounts";
import { dbService, dbStorage } from "@/db";
import { forgetTyped } from "../erasing/cutShort";
import { realPinEntered } from "../erasing/deadline";
import { addUpdateAccountsInSharedPreferences } from "./rememberedList";

const inTurn = createKeyedQueue();

/**
 * For whatever makes an account the current one. Of two at once, one might end with its name beside the other's
 * record and token, and the PIN of the one would open the chats of the other.
 */
export const inSignInTurn = <Result>(open: () => Promise<Result>): Promise<Result> =>
  inTurn("sign-in", open);

/** All at once: an order to erase may come at any time, and what was written after it would bring the secrets back. */
function takePlace(account: string, record: Corvel): Promise<unknown> {
  // A kill amid a sign-out may have left it, and a later start would erase what has come since.
  const forgotten = forgetTyped(account);
  const saved = corvelService.set({ ...record, reverseTypedAt: null });
  const named = dbStorage.setCurrentUserNumber(account);
  // Whatever has opened the account leads on from here, so the next unlock returns to where the person was.
  globalState.isMovedForward = true;
  return Promise.all([named, saved, forgotten]);
}

async function noteIfNew(account: string): Promise<void> {
  if (!(await dbService.getStoredAccounts()).includes(account)) noteNewcomer(account);
}

/**
 * The one way in which an account becomes the current one. `isPinTyped` says that its owner has just typed the real PIN.
 * The chats stay shut until `openChats`.
 */
export async function makeCurrent(
  account: string,
  record: Corvel,
  { isPinTyped = false } = {},
): Promise<void> {
  await tolerate("Looking for the account", noteIfNew(account));
  // First: the start page has to offer it whenever it is left, since its owner may not know his number by heart.
  await tolerate("Remembering the account", dbService.addRemeberAccount(record));
  await addUpdateAccountsInSharedPreferences(record);
  await takePlace(account, record);
  if (isPinTyped) realPinEntered(account);
}

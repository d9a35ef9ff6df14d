/**
 * The server may have been put back to an earlier copy. What it was told since, it has forgotten, and hears once more from
 * whoever has said it. Where it was only off, nobody has told it anything meanwhile. After a crash, it may hear things of the
 * last moments twice.
 */
import { apiService } from "@/api";
import { isRefused } from "@/api/errors";
import { currentUserNumber } from "@/core/account";
import { isHeldForPin, oncePinHolds } from "@/core/changedPin";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { conversationsMerged } from "@/transport";
import type { Absence } from "@/wire/socket/init";
import { groupEngine } from "../engines";
import { changeContact, lookAgain } from "./friends/actions";
import { justBlockUser } from "./friends/blocking";

function removeAgain(userNumber: string, since: number, account: string): Promise<void> {
  return changeContact(userNumber, account, {
    send: () => apiService.removeFriend({ friendNumber: userNumber, since }),
    store: () => lookAgain(userNumber, account),
  });
}

async function partAgain(absence: Absence, account: string): Promise<void> {
  async function repeat(parting: () => Promise<void>): Promise<void> {
    if (account !== currentUserNumber()) return;
    try {
      await parting();
    } catch (error) {
      // His account is younger than the copy, or another device has undone it since.
      if (!isRefused(error)) throw error;
    }
  }
  const blocked = await dbService.getPartedIn("blockedAt", absence, account);
  const removed = await dbService.getPartedIn("removedAt", absence, account);
  for (const { userNumber, at: since } of blocked) {
    await repeat(() => justBlockUser({ userNumber, since }));
  }
  for (const { userNumber, at } of removed) {
    await repeat(() => removeAgain(userNumber, at, account));
  }
}

/** Call it as the list of chats comes. The messages leave with all others that are unsent. */
export async function repeatForgotten(absences: readonly Absence[] = []): Promise<void> {
  const account = currentUserNumber();
  const mended = prefs.MENDED_UP_TO.of(account);
  // The server's clock was ahead then, and nothing would be noticed for as long.
  const upTo = mended.get() > getAccurateTime() ? 0 : mended.get();
  const news = absences.filter(({ until }) => until > upTo);
  if (news.length === 0) return;
  if (isHeldForPin()) {
    const repeat = () => inBackground("Telling the server again", repeatForgotten(absences));
    return oncePinHolds("forgotten", repeat);
  }
  const listed = globalState.chatIdsFromServer ?? [];
  await Promise.all(news.map((it) => dbService.queueUnconfirmed(it, listed, account)));
  for (const absence of news) await partAgain(absence, account);
  // The list has the account in groups that it has left.
  await conversationsMerged();
  const lines = (await Promise.all(news.map((it) => dbService.getDepartures(it, account)))).flat();
  if (account !== currentUserNumber()) return;
  if (lines.length > 0) await groupEngine.ask((groups) => groups.repeatDepartures(lines));
  mended.set(Math.max(...news.map(({ until }) => until)));
}

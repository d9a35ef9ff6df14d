/**
 * The chats in which the account has never written, but for the newest few. Strangers can open thousands, so the server's
 * list only names them, and this phone asks for those that have changed.
 */
import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { createLanes } from "@/core/async/serial";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { isSocketConnected } from "@/core/state/socket";
import { dbService } from "@/db";
import { momentOfArrival } from "@/transport";
import type { NamedChat } from "@/wire/socket/init";
import { inChatOrder } from "../../arrivals/order";
import { processChatInit } from "./initialMerge";
import { dropUnlisted } from "./requests";

/** Apart from the look-ups of people: news of friends would wait for thousands of strangers. */
const unhurried = createLanes(2);

/** Of the latest connection. What is still to be asked for an earlier one stands in it too. */
let latest: readonly NamedChat[] = [];

/** Call it with the server's list, ahead of the messages: those of such a chat wait until it is here. */
export async function followNamedChats(named: readonly NamedChat[]): Promise<void> {
  const account = currentUserNumber();
  const moment = momentOfArrival();
  latest = named;
  const isWanted = () => latest === named && isSocketConnected() && currentUserNumber() === account;

  for (const { chatId, mark } of named) {
    const held = prefs.serverEntry.of(chatId, account);
    const isStored = () => dbService.getCachedConversationById(chatId, account) !== null;
    const { digest, entry: listed } = held.get();
    const isSame = String(digest).startsWith(mark);
    if (isSame && !listed && isStored()) continue;
    const fetch = async () => {
      if (!isWanted()) return;
      // The app may have been closed before it merged what the server had listed.
      const entry =
        isSame && listed ? listed : (await apiService.getSignleConversations(chatId)).data[0];
      if (!entry || !isWanted()) return;
      await processChatInit(entry, moment);
      // Not sooner, or a phone that is closed meanwhile would never ask again.
      if (isWanted() && isStored()) held.set({ digest: mark });
    };
    inBackground(
      "Asking for a chat",
      inChatOrder(chatId, () => unhurried(fetch)),
    );
  }
  await dropUnlisted(globalState.chatIdsFromServer ?? [], account);
}

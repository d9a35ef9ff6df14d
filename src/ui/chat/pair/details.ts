/*
 * Reads what the database holds about a pair's chat and lays it over the session's state. The
 * chat's row and the partner's record are read side by side, and the message limits are worked out
 * afterwards from the state that they left.
 */
import { dbService } from "@/db";
import { type ChatDetails, toChatDetails } from "@/wire/records/conversation";
import { friendProfileFrom } from "@/wire/records/friend";
import { keepIfSame } from "../session/keepIfSame";
import { followRow } from "../session/reload";
import type { ChatStore } from "../session/types";
import { isStrangerToPartner, limitsOf } from "./limits";
import type { PairState } from "./state";

/**
 * Takes over only a flag that differs between the row and the held chat. A request accepted in the
 * session alone thus isn't undone by a row that still says the same as before.
 */
function followRequests({ chat: held }: PairState, row: ChatDetails): Partial<PairState> {
  return {
    ...(row.isSpam !== held.isSpam && { isSpamChat: row.isSpam }),
    ...(row.isInFriendsSpam !== held.isInFriendsSpam && { isInFriendsSpam: row.isInFriendsSpam }),
  };
}

async function readRowAndPartner(store: ChatStore<PairState>): Promise<void> {
  const { chatId, me, peer } = store.get();
  const [stored, friend] = await Promise.all([
    dbService.getConversationsbyId(chatId, me),
    dbService.getFriendByNumber(peer.person.userNumber, me),
  ]);
  // Read again after the wait, so the row is compared with the chat as it stands now.
  const state = store.get();
  const row = stored && toChatDetails(stored);
  store.set({
    ...(row && { ...followRow(state, row), ...followRequests(state, row) }),
    ...(friend && { peer: keepIfSame(state.peer, { ...peer, person: friendProfileFrom(friend) }) }),
  });
}

export async function readPairDetails(
  store: ChatStore<PairState>,
  renewed: Promise<void>,
): Promise<void> {
  await Promise.all([renewed, readRowAndPartner(store)]);
  // With `null`, `limitsOf` answers NO_LIMITS, so the counting query is spared unless the partner
  // is a stranger.
  const written = isStrangerToPartner(store.get())
    ? await dbService.getMessagesDataForUnknownQuon(store.get().chatId)
    : null;
  store.set({ limits: keepIfSame(store.get().limits, limitsOf(store.get(), written)) });
}

/** The way out of a screenshot lock: one member asks, the other lifts it. */

import { alertFailure } from "@/api/tellFailure";
import { alertService } from "@/core/alerts";
import { createKeyedQueue } from "@/core/async/serial";
import { isSocketConnected } from "@/core/state/socket";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { inChatOrder } from "@/messaging/arrivals/order";
import { locksAfter, mergeChatLocks, NO_LOCKS } from "@/messaging/chats/storedLocks";
import { emitChatLockDataToServer } from "@/messaging/control/locks/chatLocks";
import { assertSignedIn } from "@/messaging/friends/store";
import { emitControlMessage } from "@/messaging/outbox/control";
import { commitAndTell, conversationsMerged } from "@/transport";
import { EMsgTypes } from "@/wire/enums";
import type { PairSession, PairState } from "../state";

const inTurn = createKeyedQueue();

/** One press at a time, so that a second finds what the first has stored. */
async function press(session: PairSession, act: (state: PairState) => Promise<void>) {
  try {
    await inTurn(session.get().chatId, () => act(session.get()));
  } catch (error) {
    alertFailure("Unblocking a chat", error, translateText("SETTINGS_NOT_SAVED"));
  }
  await session.reload();
}

async function askOnce({ chatId, me, peer }: PairState): Promise<void> {
  const chat = await dbService.getConversationsbyId(chatId, me);
  if (!chat || chat.ssUnblockRequestFor[me]) return;
  assertSignedIn(me);
  await commitAndTell(
    () => dbService.incrementSsUnblockRequestFor(chatId, me, me),
    () =>
      emitControlMessage({ to: peer.person.userNumber, type: EMsgTypes.ssUnblockRequest, chatId }),
  );
}

async function lift({ chatId, me, peer }: PairState): Promise<void> {
  const to = peer.person.userNumber;
  // Just after connecting, the server's list of chats would put the lock back.
  await conversationsMerged();
  // And a notice of the screenshot that still waits for its turn would lock the chat anew.
  await inChatOrder(chatId, async () => {});
  const changes = { ...NO_LOCKS, chatLockedForObj: { [to]: false } };
  const locks = await locksAfter(chatId, changes, me);
  const content = JSON.stringify({ ...locks, messageNotAdded: true });
  await commitAndTell(
    () =>
      Promise.all([
        mergeChatLocks(chatId, changes, me),
        dbService.resetSsUnblockRequestFor(chatId, to, me),
      ]),
    () => {
      emitChatLockDataToServer({ chatId, to, ...locks });
      emitControlMessage({ to, type: EMsgTypes.screenShotProtection, content, chatId });
    },
  );
}

export function handleRequestUnblock(session: PairSession): Promise<void> {
  return press(session, askOnce);
}

export async function handleUnlockConversation(session: PairSession): Promise<void> {
  if (isSocketConnected()) await press(session, lift);
  else alertService.show(translateText("NO_NETWORK_CONNECTION"));
}

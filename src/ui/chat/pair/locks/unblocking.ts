/** The way out of a screenshot lock: one member asks, the other lifts it. */

import { alertService } from "@/core/alerts";
import { createKeyedQueue } from "@/core/async/serial";
import { logFailure } from "@/core/debugLog";
import { isSocketConnected } from "@/core/state/socket";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import {
  emitChatLockDataToServer,
  mergeChatLocks,
  NO_LOCKS,
} from "@/messaging/control/locks/chatLocks";
import { assertSignedIn } from "@/messaging/friends/store";
import { emitControlMessage } from "@/messaging/send/control";
import { conversationsMerged } from "@/transport";
import { EMsgTypes } from "@/wire/enums";
import type { PairSession, PairState } from "../state";

const inTurn = createKeyedQueue();

/** One press at a time, so that a second finds what the first has stored. */
async function press(session: PairSession, act: (state: PairState) => Promise<void>) {
  try {
    await inTurn(session.get().chatId, () => act(session.get()));
  } catch (error) {
    logFailure("Unblocking a chat", error);
    alertService.show(translateText("SETTINGS_NOT_SAVED"));
  }
  await session.reload();
}

async function askOnce({ chatId, me, peer }: PairState): Promise<void> {
  const chat = await dbService.getConversationsbyId(chatId, me);
  if (!chat || chat.ssUnblockRequestFor[me]) return;
  assertSignedIn(me);
  emitControlMessage({ to: peer.person.userNumber, type: EMsgTypes.ssUnblockRequest, chatId });
  await dbService.incrementSsUnblockRequestFor(chatId, me, me);
}

async function lift({ chatId, me, peer }: PairState): Promise<void> {
  const to = peer.person.userNumber;
  // Just after connecting, the server's list of chats would put the lock back.
  await conversationsMerged();
  const locks = await mergeChatLocks(
    chatId,
    { ...NO_LOCKS, chatLockedForObj: { [to]: false } },
    me,
  );
  assertSignedIn(me);
  emitChatLockDataToServer({ chatId, to, ...locks });
  const content = JSON.stringify({ ...locks, messageNotAdded: true });
  emitControlMessage({ to, type: EMsgTypes.screenShotProtection, content, chatId });
  await dbService.resetSsUnblockRequestFor(chatId, to, me);
}

export function handleRequestUnblock(session: PairSession): Promise<void> {
  return press(session, askOnce);
}

export async function handleUnlockConversation(session: PairSession): Promise<void> {
  if (isSocketConnected()) await press(session, lift);
  else alertService.show(translateText("NO_NETWORK_CONNECTION"));
}

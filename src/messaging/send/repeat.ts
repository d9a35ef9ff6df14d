/** Own changes to messages go anew once the friend's phone has said that it can't read one. */
import { isKeyOf } from "@/core/theme/isKeyOf";
import { dbService } from "@/db";
import { EMsgTypes } from "@/wire/enums";
import type { SealedChange } from "@/wire/messageTypes";
import type { MessageKey, MessageRecord } from "@/wire/records/message";
import { editableWordsOf } from "../chats/amendments";
import { requireKeyedFriend } from "../friends/lookup";
import { partnerOf } from "../outbox/pairSealer";
import { addEditMessage } from "./edit";

/**
 * How each is made once more, from what the message shows of it. The two may have given one message each the same id, and
 * then both are tried: it leaves alone what it isn't for.
 */
const MADE_AGAIN: Record<SealedChange, (row: MessageRecord, account: string) => Promise<void>> = {
  async [EMsgTypes.editMessage](row, account) {
    if (row.user === account) await addEditMessage(row, editableWordsOf(row));
  },
};

/** Changes that were made again, each once for a key: a phone that can read none would ask for ever. */
const repeated = new Set<string>();

/** Of what the friend can't read, `reported` names the change. He has another key since that was sealed. */
export async function repeatChange(reported: MessageKey, account: string): Promise<void> {
  const { conversationId: chatId, created: madeAt } = reported;
  const change = await dbService.findChange({ chatId, madeAt }, account);
  if (!change || !isKeyOf(MADE_AGAIN, change.type)) return;
  const { type, about } = change;
  const rows = await dbService.getMessagesByCreated(chatId, [about], account);
  const alive = rows.filter(({ content }) => content);
  if (alive.length === 0) return;
  const { publicKey } = await requireKeyedFriend(partnerOf({ account, chatId }), account);
  const name = [account, chatId, about, type, publicKey].join();
  if (repeated.has(name)) return;
  repeated.add(name);
  for (const row of alive) await MADE_AGAIN[type](row, account);
}

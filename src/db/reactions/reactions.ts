import type { MessageKey, MessageRecord, ReactionMap } from "@/wire/records/message";
import type { Reaction } from "@/wire/records/reactions";
import { currentAccount, requireAccount } from "../engine/account";
import { deleteRows, findRows, insertRow } from "../engine/execute";
import { and, byKey, ifFleeting } from "../messages/filter";
import { jsonColumn, setColumns } from "../messages/rows";
import type { Row } from "../schema/catalogue";

export type ReactionRow = Row<"reactions">;

/** Asks for each field, be it `undefined`: what isn't given is emptied. */
type WholeReaction = { [Field in keyof Required<Reaction>]: Reaction[Field] };

/**
 * A person has one reaction on a message, so a new one changes the row of the last. If the row were
 * replaced, the triggers by which a backup hears of changes while it copies wouldn't see that.
 */
export async function addOrUpdateReaction(reaction: WholeReaction): Promise<void> {
  const reactionFor = reaction.reactionFor || requireAccount();
  const row = { ...reaction, reactionId: undefined, reactionFor };
  await insertRow("reactions", row, { onConflict: { keep: [] } });
}

export function getReactionsByMessageId({
  conversationId,
  created,
}: MessageKey): Promise<ReactionRow[]> {
  return findRows("reactions", {
    conversationId,
    messageId: created,
    reactionFor: currentAccount(),
  });
}

export async function deleteReaction(
  { conversationId, created }: MessageKey,
  sender: string,
): Promise<void> {
  const reactionFor = currentAccount();
  await deleteRows("reactions", { conversationId, messageId: created, sender, reactionFor });
}

/** Stores the map that the bubble draws its chips from, and has the bubble measured again. */
export function updateMessageReactionsByCreated(
  message: MessageRecord,
  reactions: ReactionMap = {},
  account = currentAccount(),
): Promise<void> {
  const changed = { reactions: jsonColumn(reactions), forceCalculateMessageHeightFlag: true };
  return setColumns(changed, and(byKey(account, message), ifFleeting(message)));
}

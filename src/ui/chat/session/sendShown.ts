import { hasGone } from "@/core/erasedSince";
import { recordOf } from "@/messaging/send/text";
import { mentionedNumbers } from "@/services/texts/mentions";
import type { MessageRecord } from "@/wire/records/message";
import type { Ahead } from "./messageWindow";
import type { ChatSession, Written } from "./types";

/** Its bubble stands there in the frame in which the field empties, and goes if the message can't be stored. */
export async function sendShown(
  session: ChatSession,
  written: Omit<Written, "created">,
): Promise<MessageRecord> {
  const { chatId, me, hasNewer } = session.get();
  const isMentioned = mentionedNumbers(written.text).length > 0;
  const drawn = { ...written, metaData: { ...written.metaData, isMentioned } };
  const message = { ...recordOf(drawn, { account: me, chatId }), isMessageFor: me };
  const ahead: Ahead = { message, isStored: false };
  session.set({ shownAhead: [ahead, ...session.get().shownAhead] });
  if (!hasNewer) session.set({ scrollRequest: {} });

  let isStored = false;
  try {
    const stored = await session.kind.send(session, { ...written, created: message.created });
    // One whose id was taken has another, under which it comes.
    isStored = stored.created === message.created && !(await hasGone(written.isErased));
    return stored;
  } finally {
    const next = isStored ? [{ message, isStored }] : [];
    const { shownAhead } = session.get();
    session.set({ shownAhead: shownAhead.flatMap((one) => (one === ahead ? next : one)) });
  }
}

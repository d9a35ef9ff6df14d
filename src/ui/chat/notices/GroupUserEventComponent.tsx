import { useEffect } from "react";
import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { groupEventKey } from "@/messaging/chats/lines";
import { userNumberFrom } from "@/wire/fields";
import type { MessageRecord } from "@/wire/records/message";
import type { BubbleProps } from "../bubbles/frame/bubbleProps";
import { memberNameOf } from "../bubbles/people/names";
import { usePerson } from "../bubbles/people/usePerson";
import { Notice } from "./Notice";

/** Empty until the person is known. */
function useMemberName(userNumber: string): string {
  const person = usePerson(userNumber);
  if (userNumber === currentUserNumber()) return translateText("YOU");
  return person ? memberNameOf(person) : "";
}

/** Empty for what is no group's event, and until those whom it names are known. */
export function useEventText({ type, metaData, user }: MessageRecord): string {
  const sender = userNumberFrom(metaData.sender) || user;
  const receiver = userNumberFrom(metaData.receiver) || sender;
  const key = groupEventKey(type, sender, receiver);
  const actor = useMemberName(key ? sender : "");
  const other = useMemberName(key ? receiver : "");
  return key && actor && other ? translateText(key, actor, other) : "";
}

/** Who came, went or was removed. It is worded anew each time, with the names of that day. */
export function GroupUserEventComponent({ message }: BubbleProps) {
  const { content, created, conversationId, user } = message;
  const text = useEventText(message);

  // The event's row holds the text as well, and so do its copies. Nothing in the app reads it
  // there.
  useEffect(() => {
    if (!text || text === content) return;
    const row = { created, conversationId, user };
    const storing = dbService.updateMessageContentByCreated(row, text);
    inBackground("Keeping the words of an event", storing);
  }, [text, content, created, conversationId, user]);

  return text && <Notice textId="groupUserEvent_Text_1">{text}</Notice>;
}

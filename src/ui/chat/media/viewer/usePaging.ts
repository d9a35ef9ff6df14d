/*
 * Holds the viewer's pages as state and drops those whose messages are gone. The pages are built
 * once from the props; after that a read of the database, at opening and at each change to the
 * chat's messages, can only shorten the list. The same read supplies the rows from which `latest`
 * answers.
 */
import { useEffect, useState } from "react";
import { onChatChange } from "@/core/chats/chatChanges";
import { inBackground } from "@/core/debugLog";
import type { PropsOfModal } from "@/core/modals";
import { dbService } from "@/db";
import type { MessageRecord } from "@/wire/records/message";
import { isErased } from "../../message/states";
import { keepOnly, type Page, pagingOf } from "./pages";

/** The message as it is now, unless it is erased or has run out. */
export async function readLeft(message: MessageRecord): Promise<MessageRecord | undefined> {
  const row = await dbService.getMessagebyCreated(message, message.isMessageFor);
  return row && !isErased(row) && !row.isBubbleTimerFinished ? row : undefined;
}

async function readAgain(first: MessageRecord, all: readonly MessageRecord[]) {
  if (all.length > 1) {
    const ids = all.map(({ id }) => id);
    return dbService.getMediaLeft(first.conversationId, ids);
  }
  const row = await readLeft(first);
  return row ? [row] : [];
}

/** The viewer's pages, less what is erased or runs out while it is open. `latest` gives a page's message as it is now. */
export function usePaging(props: PropsOfModal<"ChatMediaModal">) {
  const { allMessasges, selectedMsg, selectedPicture } = props;
  const [paging, setPaging] = useState(() => pagingOf(allMessasges, selectedMsg, selectedPicture));
  const [rows, setRows] = useState<readonly MessageRecord[]>([]);

  useEffect(() => {
    const [first] = allMessasges;
    if (!first) return;
    const follow = async () => {
      const left = await readAgain(first, allMessasges);
      // Works on the state as it is after the read, not before it, so a page turned meanwhile
      // isn't lost.
      setPaging((held) => keepOnly(held, new Set(left.map(({ id }) => id))));
      setRows(left);
    };
    inBackground("Checking the viewer's pages", follow());
    return onChatChange(first.conversationId, follow, { parts: ["messages"] });
  }, [allMessasges]);

  function turnTo(index: number): void {
    // An index outside the pages, or the present one, leaves the state as it is.
    setPaging((held) => (index !== held.index && held.pages[index] ? { ...held, index } : held));
  }
  // Until the first read ends there are no rows, and the page's own message serves.
  const latest = ({ message }: Page) => rows.find(({ id }) => id === message.id) ?? message;
  return { ...paging, latest, turnTo };
}

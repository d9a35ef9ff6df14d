import { useEffect, useState } from "react";
import { onChatChange } from "@/core/chats/chatChanges";
import { inBackground } from "@/core/debugLog";
import type { PropsOfModal } from "@/core/modals";
import { dbService } from "@/db";
import type { MessageRecord } from "@/wire/records/message";
import { isErased } from "../../message/states";
import { keepOnly, pagingOf } from "./pages";

async function readAgain(first: MessageRecord, all: readonly MessageRecord[]) {
  if (all.length > 1) {
    const ids = all.map(({ id }) => id);
    return dbService.getMediaLeft(first.conversationId, ids);
  }
  const row = await dbService.getMessagebyCreated(first, first.isMessageFor);
  return row && !isErased(row) && !row.isBubbleTimerFinished ? [row] : [];
}

/** The viewer's pages, less what is erased or runs out while it is open. `latest` is a lone row as it is now. */
export function usePaging(props: PropsOfModal<"ChatMediaModal">) {
  const { allMessasges, selectedMsg, selectedPicture } = props;
  const [paging, setPaging] = useState(() => pagingOf(allMessasges, selectedMsg, selectedPicture));
  const [latest, setLatest] = useState<MessageRecord>();

  useEffect(() => {
    const [first, second] = allMessasges;
    if (!first) return;
    const follow = async () => {
      const rows = await readAgain(first, allMessasges);
      setPaging((held) => keepOnly(held, new Set(rows.map(({ id }) => id))));
      if (!second) setLatest(rows[0]);
    };
    inBackground("Checking the viewer's pages", follow());
    return onChatChange(first.conversationId, follow, { parts: ["messages"] });
  }, [allMessasges]);

  function turnTo(index: number): void {
    setPaging((held) => (index !== held.index && held.pages[index] ? { ...held, index } : held));
  }
  return { ...paging, latest, turnTo };
}

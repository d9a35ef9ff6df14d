/*
 * Starts from the cached row, then reads the stored one at mount, for a new id and when
 * `useChatChange` calls `read`.
 */
import { useCallback, useEffect, useState } from "react";
import { tolerate } from "@/core/debugLog";
import { dbService } from "@/db";
import { useChatChange } from "@/ui/kit/useChatChange";
import { type ChatDetails, toChatDetails } from "@/wire/records/conversation";

/** The group as it is stored, kept current. Null once it has gone. */
export function useGroupRow(groupId: string): ChatDetails | null {
  const [group, setGroup] = useState<ChatDetails | null>(() => {
    const cached = dbService.getCachedConversationById(groupId);
    return cached && toChatDetails(cached);
  });
  const read = useCallback(async () => {
    const stored = await tolerate("Reading a group", dbService.getConversationsbyId(groupId));
    // `undefined` keeps the last group in place, whereas a null from the database clears it.
    if (stored !== undefined) setGroup(stored && toChatDetails(stored));
  }, [groupId]);

  useEffect(() => void read(), [read]);
  useChatChange(groupId, read);
  return group;
}

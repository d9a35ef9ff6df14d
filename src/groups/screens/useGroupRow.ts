import { useCallback, useEffect, useState } from "react";
import { logFailure } from "@/core/debugLog";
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
    try {
      const stored = await dbService.getConversationsbyId(groupId);
      setGroup(stored && toChatDetails(stored));
    } catch (error) {
      logFailure("Reading a group", error);
    }
  }, [groupId]);

  useEffect(() => void read(), [read]);
  useChatChange(groupId, read);
  return group;
}

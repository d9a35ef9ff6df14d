import { useEffect, useState } from "react";
import { dbService } from "@/db";

/** The name of the chat's voice filter; undefined until it has been read. */
export function useChatFilter(chatId: string): string | undefined {
  const [name, setName] = useState<string>();
  useEffect(() => void dbService.getVoiceFilterName(chatId).then(setName), [chatId]);
  return name;
}

import { useEffect } from "react";
import { useChat } from "../session/context";
import { readQuotesAhead } from "./quote/quotedMessages";

/** What the held messages need whether or not their bubbles are mounted. It draws nothing. */
export function MessageUpkeep() {
  const messages = useChat((state) => state.messages);
  useEffect(() => readQuotesAhead(messages), [messages]);
  return null;
}

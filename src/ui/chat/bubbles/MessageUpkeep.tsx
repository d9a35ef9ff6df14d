import { useEffect } from "react";
import { getAccurateTime } from "@/core/clock";
import { inBackground } from "@/core/debugLog";
import type { MessageRecord } from "@/wire/records/message";
import { useChat, useChatSession } from "../session/context";
import { removeExpired } from "./disappearing/clock";
import { deadlineOf } from "./disappearing/expiry";
import { readQuotesAhead } from "./quote/quotedMessages";

/** Timers stand still while a phone sleeps, so a long wait is taken in steps, by the clock. */
const LONGEST_WAIT_MS = 1000;

function nextDeadline(messages: readonly MessageRecord[]): number {
  return Math.min(...messages.map((message) => deadlineOf(message) ?? Infinity));
}

/** What the held messages need whether or not their bubbles are mounted. It draws nothing. */
export function MessageUpkeep() {
  const session = useChatSession();
  const messages = useChat((state) => state.messages);
  const deadline = nextDeadline(messages);

  useEffect(() => readQuotesAhead(messages), [messages]);

  useEffect(() => {
    if (deadline === Infinity) return;
    let timer = 0;
    function check(): void {
      const left = deadline - getAccurateTime();
      if (left >= 0) {
        timer = window.setTimeout(check, Math.min(left + 1, LONGEST_WAIT_MS));
        return;
      }
      const removal = removeExpired(session.get().chatId).then(() => session.reload());
      inBackground("Removing expired messages", removal);
    }
    check();
    return () => clearTimeout(timer);
  }, [deadline, session]);

  return null;
}

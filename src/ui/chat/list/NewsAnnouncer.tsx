import { memo, useEffect, useState } from "react";
import { translateText } from "@/core/texts";
import type { MessageRecord } from "@/wire/records/message";
import { useEventText } from "../notices/GroupUserEventComponent";
import { useViewer } from "../notices/useViewer";
import { useChat } from "../session/context";
import { newsAfter, noNewsIn } from "./news";
import { spokenLine } from "./spoken";

/** Whoever wants to hear the rest reads the message itself. An endless one would hold the browser up (`kit/Words.tsx`). */
const MOST_SAID = 500;
/** A screen reader has taken it over by then, and would find it here a second time. */
const TOLD_AFTER_MS = 10_000;

function Arrival({ message }: { message: MessageRecord }) {
  const viewer = useViewer(message);
  const event = useEventText(message);
  const line = event || spokenLine(message, viewer);
  return line && <p>{line.slice(0, MOST_SAID)}</p>;
}

/** The list itself is silent for a screen reader, since rows come and go as it scrolls. */
export const NewsAnnouncer = memo(function NewsAnnouncer() {
  const newest = useChat((state) => state.newest);
  const messages = useChat((state) => state.messages);
  const isCovered = useChat((state) => state.covers > 0);
  const [last, setLast] = useState(() => noNewsIn({ newest, messages }));
  const news = newsAfter(last, { newest, messages });
  if (news !== last) setLast(news);
  const { arrived, isRefused, upTo } = news;

  useEffect(() => {
    if (arrived.length === 0) return;
    const forget = () => setLast((latest) => ({ ...latest, arrived: [] }));
    const timer = setTimeout(forget, TOLD_AFTER_MS);
    return () => clearTimeout(timer);
  }, [arrived]);

  // As they are by now: what was erased meanwhile isn't told any more.
  const told = arrived.flatMap(
    (id) => [newest, ...messages].find((message) => message?.id === id) ?? [],
  );
  return (
    <div aria-live="polite" className="unseen">
      {!isCovered && told.map((message) => <Arrival key={message.id} message={message} />)}
      {isRefused && <span key={upTo}>{translateText("NOT_DELIVERED")}</span>}
    </div>
  );
});

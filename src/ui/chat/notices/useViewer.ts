import type { MessageRecord } from "@/wire/records/message";
import { useAuthor } from "../bubbles/people/author";
import { nameOf } from "../bubbles/people/names";
import { useChat } from "../session/context";
import { partnerOf } from "../session/peer";
import type { Viewer } from "./noticeTexts";

/** In a pair the other one is the partner, whoever wrote the message; in a group, its author. */
export function useViewer(message: MessageRecord): Viewer {
  const me = useChat((state) => state.me);
  const partner = useChat(partnerOf);
  const author = useAuthor(message);
  return { me, name: partner ? nameOf(partner) : author.name };
}

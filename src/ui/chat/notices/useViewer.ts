import { nameOf } from "../bubbles/people/names";
import { useChat } from "../session/context";
import type { Viewer } from "./noticeTexts";

export function useViewer(): Viewer {
  return { me: useChat(({ me }) => me), name: useChat(({ otherUser }) => nameOf(otherUser)) };
}

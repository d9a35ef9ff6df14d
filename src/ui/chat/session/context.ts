import {
  createContext,
  type RefObject,
  use,
  useEffect,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from "react";
import { areScreensInSight, followSight } from "@/core/chats/chatInSight";
import { useStore } from "@/core/createStore";
import { subscribeToLayers, topLayerElement } from "@/ui/kit/layers/layerStack";
import type { MessageRecord } from "@/wire/records/message";
import { type ChatState, isWatched } from "./state";
import type { Change, ChatSession } from "./types";

export const ChatContext = createContext<ChatSession | null>(null);

/** The chat that this component is part of. It never changes, so it causes no drawing. */
export function useChatSession(): ChatSession {
  const session = use(ChatContext);
  if (!session) throw new Error("This view belongs inside a chat");
  return session;
}

/** Draws again when the selected value changes. Select a field or a plain value, no new object. */
export function useChat<Value>(select: (state: ChatState) => Value): Value {
  return useStore(useChatSession(), select);
}

/** Whether to offer the change. */
export function useTakesChange(change: Change, message: MessageRecord): boolean {
  const { kind } = useChatSession();
  return useChat((state) => kind.takesChange(state, change, [message]));
}

/** Whether a person sees the element now. A row that is mounted may be far off screen. */
export function useIsSeen(element: RefObject<Element | null>, isWanted = true): boolean {
  const isRead = useSyncExternalStore(followSight, () => isWanted && areScreensInSight());
  const isClear = useSyncExternalStore(subscribeToLayers, () => isRead && !topLayerElement());
  const isLooking = useChat((state) => isClear && isWatched(state));
  const [isOnScreen, setOnScreen] = useState(false);

  useEffect(() => {
    if (!isLooking || !element.current) return;
    const observer = new IntersectionObserver((entries) =>
      setOnScreen(entries.at(-1)?.isIntersecting ?? false),
    );
    observer.observe(element.current);
    return () => {
      observer.disconnect();
      setOnScreen(false);
    };
  }, [isLooking, element]);

  return isLooking && isOnScreen;
}

/** For a view that hides the messages: while it does, none counts as seen or can be reached. */
export function useCoversMessages(isCovering: boolean): void {
  const session = useChatSession();
  useLayoutEffect(() => {
    if (!isCovering) return;
    session.set({ covers: session.get().covers + 1 });
    return () => session.set({ covers: session.get().covers - 1 });
  }, [isCovering, session]);
}

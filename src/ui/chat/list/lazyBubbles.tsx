/** Bubbles whose code loads with the first message of their type, before its row is drawn. */
import { type ComponentType, useEffect } from "react";
import { createStore, useStore } from "@/core/createStore";
import { logFailure } from "@/core/debugLog";
import { ViewLoadError } from "@/ui/shell/views/lazyView";
import type { BubbleProps } from "../bubbles/frame/bubbleProps";
import { loadWith } from "../session/bubbleLoaders";
import { LoadingMessage, UnavailableMessage } from "./UnavailableMessage";

type Bubble = ComponentType<BubbleProps>;

const STAND_INS = new Set<Bubble>([LoadingMessage, UnavailableMessage]);

export function lazyBubble<Name extends string>(
  type: string,
  fetchModule: () => Promise<NoInfer<Record<Name, Bubble>>>,
  name: Name,
): Bubble {
  const loaded = createStore<Bubble>(LoadingMessage);

  async function load(): Promise<void> {
    if (!STAND_INS.has(loaded.get())) return;
    try {
      loaded.set((await fetchModule())[name]);
    } catch (cause) {
      loaded.set(UnavailableMessage);
      logFailure("Loading a bubble", new ViewLoadError(String(cause), { cause }));
    }
  }
  loadWith(type, load);

  // biome-ignore lint/correctness/noComponentHookFactories: made once, as the table is
  return function LazyBubble(props) {
    const View = useStore(loaded);
    // For a row that was read before the table of bubbles was there, or without a connection.
    useEffect(() => void load(), []);
    return <View {...props} />;
  };
}

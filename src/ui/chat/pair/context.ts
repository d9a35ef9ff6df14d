import { createContext, use } from "react";
import { useStore } from "@/core/createStore";
import type { PairSession, PairState } from "./state";

export const PairContext = createContext<PairSession | null>(null);

/** The same session as `useChatSession` gives, for a part that only a pair's chat has. */
export function usePairSession(): PairSession {
  const session = use(PairContext);
  if (!session) throw new Error("This view belongs inside the chat of two people");
  return session;
}

export function usePair<Value>(select: (state: PairState) => Value): Value {
  return useStore(usePairSession(), select);
}

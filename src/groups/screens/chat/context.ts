import { createContext, use } from "react";
import { useStore } from "@/core/createStore";
import type { GroupSession, GroupState } from "./state";

export const GroupContext = createContext<GroupSession | null>(null);

/** The same session as `useChatSession` gives, for a part that only a group's chat has. */
export function useGroupSession(): GroupSession {
  const session = use(GroupContext);
  if (!session) throw new Error("This view belongs inside a group's chat");
  return session;
}

export function useGroup<Value>(select: (state: GroupState) => Value): Value {
  return useStore(useGroupSession(), select);
}

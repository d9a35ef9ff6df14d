/** From a tapped notification straight to its chat: what was there before it stays until that is drawn. */
import { useEffect, useState, useSyncExternalStore } from "react";
import { currentUserNumber } from "@/core/account";
import { isAppLocked, isCoverShown, mayShowChats, subscribeToLock } from "@/core/appLock";
import { until } from "@/core/async/until";
import type { Readable } from "@/core/createStore";
import { allOf } from "@/core/events";
import { globalState } from "@/core/globalState";
import { Screens } from "@/core/navigation";
import type { RouteName } from "@/core/screens";
import { chatInFront, isTapFollowed } from "@/core/state/chatInFront";
import { endAnimations } from "@/ui/kit/motion";
import { rootStack } from "@/ui/shell/navigation/navigator";

/** The chat may have to come from the server first. */
const LONGEST_MS = 5000;
const CHATS: readonly (RouteName | undefined)[] = [Screens.chat, Screens.groupChat];

/** Nobody follows a tap under a decoy, nor after a sign-out. */
const isFollowing = () => currentUserNumber() !== "" && mayShowChats();

/** Whether a tapped notification has yet to lead to its chat. */
export const isLedToChat = () =>
  isFollowing() && Boolean(globalState.setPushId && globalState.tappedChatId);

/** The chat itself, or what has come in its place. */
function isThere(): boolean {
  const front = rootStack.get().at(-1)?.name;
  if (front === Screens.intializing) return false;
  // The caution has to be answered first.
  if (!isFollowing() || front === Screens.QuonCaution) return true;
  // Another chat may still be in front.
  const isChatThere = chatInFront.get() !== "" && chatInFront.get() === globalState.currentChat;
  return isTapFollowed.get() && (!CHATS.includes(front) || isChatThere);
}

const whatShows: Readable<boolean> = {
  get: () => isAppLocked() || isThere(),
  subscribe: (listener) =>
    allOf(
      ...[rootStack, chatInFront, isTapFollowed].map((store) => store.subscribe(listener)),
      subscribeToLock(listener),
    ),
};

/** Resolves once the chat is drawn, or what has come in its place. */
export const whenTappedChatIsThere = () => until(whatShows, Boolean, LONGEST_MS);

/** The same for what covers it until then. */
export async function whenTappedChatMayShow(): Promise<void> {
  await whenTappedChatIsThere();
  // Nobody has seen the list over which the chat slides in.
  endAnimations(document.body);
}

/** Whether the PIN lock has lifted for its owner, and the chat is still on its way. */
export function useIsChatComing(): boolean {
  const isLocked = useSyncExternalStore(subscribeToLock, () => isCoverShown("showedPinModal"));
  const [lock, setLock] = useState({ isLocked, isChatComing: false });
  if (lock.isLocked !== isLocked) {
    setLock({ isLocked, isChatComing: !isLocked && isLedToChat() });
  }
  useEffect(() => {
    if (!lock.isChatComing) return;
    void whenTappedChatMayShow().then(() =>
      setLock((latest) => (latest === lock ? { ...lock, isChatComing: false } : latest)),
    );
  }, [lock]);
  return lock.isChatComing;
}

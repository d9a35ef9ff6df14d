import { currentUserNumber } from "@/core/account";
import { isAppLocked, isConcealing, subscribeToLock } from "@/core/appLock";
import { until } from "@/core/async/until";
import type { Readable } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { allOf } from "@/core/events";
import { Screens } from "@/core/navigation";
import type { RouteName } from "@/core/screens";
import { chatInFront, isTapFollowed } from "@/core/state/chatInFront";
import { device } from "@/device";
import { endAnimations } from "@/ui/kit/motion";
import { oncePainted } from "@/ui/kit/oncePainted";
import { rootStack } from "@/ui/shell/navigation/navigator";
import { recordFrom } from "@/wire/json";
import { holdSplash } from "../firstScreen";

/** The chat may have to come from the server first. */
const LONGEST_MS = 5000;
const CHATS: readonly (RouteName | undefined)[] = [Screens.chat, Screens.groupChat];

/** Whether a tapped notification has started the app. That of a missed call may have no token, and leads nowhere. */
export async function isLedToChat(): Promise<boolean> {
  const { to, chatId, pushToken } = recordFrom(await device.notifications.peekTapped());
  return Boolean(chatId && pushToken) && to === currentUserNumber();
}

/** The chat itself, or what has come in its place: a page that has to be answered first, or the list alone. */
function isThere(): boolean {
  const front = rootStack.get().at(-1)?.name;
  if (front === Screens.intializing) return false;
  // Under a decoy nobody follows the tap.
  if (front === Screens.messages) return isTapFollowed.get() || isConcealing();
  return !CHATS.includes(front) || chatInFront.get() !== "";
}

const whatShows: Readable<boolean> = {
  get: () => isAppLocked() || isThere(),
  subscribe: (listener) =>
    allOf(
      ...[rootStack, chatInFront, isTapFollowed].map((store) => store.subscribe(listener)),
      subscribeToLock(listener),
    ),
};

async function whenThere(): Promise<void> {
  const isShown = await until(whatShows, Boolean, LONGEST_MS);
  if (isShown && !isAppLocked()) await new Promise<void>((resolve) => void oncePainted(resolve));
  // Nobody has seen the list over which the chat slides in.
  endAnimations(document.body);
}

/** The chat needs the engines. The splash stays until it is drawn, in place of a list that nobody has asked for. */
export function showTappedChatFirst(): void {
  inBackground("Showing the tapped chat", holdSplash(whenThere()));
}

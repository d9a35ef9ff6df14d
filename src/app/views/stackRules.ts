import { currentUserNumber } from "@/core/account";
import { prefs } from "@/core/prefs";
import type { RouteName, TabName } from "@/core/screens";
import { isSpared } from "@/ui/shell/modals/filled";
import { pop, type Stack } from "@/ui/shell/navigation/navState";
import { isUnsaved } from "@/ui/shell/navigation/unsaved";

const CHATS: readonly string[] = ["chat", "groupChat"];

/** What lies between the home screen and a chat's new wallpaper. */
const WAY_TO_WALLPAPER: Partial<Record<RouteName, readonly RouteName[]>> = {
  chat: ["chatViewDetails", "SelectWallpaper", "chat"],
  groupChat: ["groupDetailModal", "SelectWallpaper", "groupChat"],
};

export function initialTab(): TabName {
  const isNew = prefs.ONBOARDING_V1_NEW_USER.of(currentUserNumber()).get();
  const isOnboarded = prefs.ONBOARDING_V1_DONE.of(currentUserNumber()).get();
  return isNew && !isOnboarded ? "friendsNRequests" : "messages";
}

/** Clears the way for a chat. `currentRoute` is the last route asked for, not always the front. */
export function makeRoomFor(stack: Stack, routeName: RouteName, currentRoute: string): Stack {
  // A new picture may wait on a group's page.
  if (currentRoute === "SelectWallpaper" && !stack.some(isUnsaved)) {
    const kept = stack.filter(({ name }) => !WAY_TO_WALLPAPER[routeName]?.includes(name));
    return kept.length > 0 ? kept : stack;
  }
  const isChatToChat = [currentRoute, routeName, stack.at(-1)?.name ?? ""].every((name) =>
    CHATS.includes(name),
  );
  // The recorder stands in its chat, and would go with it.
  const holdsVideoNote = isSpared("VideoMessageCameraModal", "filled");
  return isChatToChat && !holdsVideoNote ? pop(stack, 1) : stack;
}

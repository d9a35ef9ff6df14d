import { globalState } from "../globalState";
import { prefs } from "../prefs";

/** Hands out the next index into `globalState.friendColor`, round and round. */
export function getFriendColor(): number {
  const index = globalState.friendsColorCount++;
  prefs.FRIEND_COLOR.set(globalState.friendsColorCount);
  return index % globalState.friendColor.length;
}

import { globalState } from "../globalState";
import { EHelperSettings } from "../prefKeys";
import { prefService } from "../prefs";

/** Hands out the next index into `globalState.friendColor`, round and round. */
export function getFriendColor(): number {
  const index = globalState.friendsColorCount++;
  prefService.setSetting(EHelperSettings.FRIEND_COLOR, globalState.friendsColorCount);
  return index % globalState.friendColor.length;
}

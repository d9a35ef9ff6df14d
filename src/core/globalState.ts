import { hasOpened } from "./state/away";
import { build } from "./state/build";
import { chatState } from "./state/chats";
import { featureLists } from "./state/featureLists";
import { limits } from "./state/limits";
import { looks } from "./state/looks";
import { options } from "./state/options";
import { paths } from "./state/paths";
import { processingState } from "./state/processing";
import { sessionState } from "./state/session";
import { isSocketConnected } from "./state/socket";
import { supportTeam } from "./state/supportTeam";

/**
 * The one mutable record that every room shares, made once for the run. Nothing observes it and
 * nothing saves it: whoever changes a field that must outlive the run stores its preference too.
 *
 * It takes no new fields. New state gets an owner: see `state/README.md`.
 */
export const globalState = {
  ...build,
  ...looks,
  ...options,
  ...limits,
  ...paths,
  ...sessionState,
  ...chatState,
  ...processingState,
  ...featureLists,

  // Views of `socketState`.
  get isSocketConnected(): boolean {
    return isSocketConnected();
  },
  get isSocketNotConnected(): boolean {
    return !isSocketConnected();
  },

  get supportTeamQuons(): string {
    return supportTeam.get();
  },

  // Views of `state/away.ts`. While one of the first two is true, going to the background neither
  // locks nor disconnects.
  get isTakingPermissions(): boolean {
    return hasOpened("prompt", "shareSheet");
  },
  get isBrowsingGallery(): boolean {
    return hasOpened("picker", "shareSheet");
  },
  get isForcedBrowsingGallery(): boolean {
    return hasOpened("picker");
  },
  get isShareSheetActive(): boolean {
    return hasOpened("shareSheet");
  },
};

import { createStore, useStore } from "../createStore";
import { isListed } from "../helpers/lists";
import { prefs } from "../prefs";

/** Support staff, as one text in which their numbers occur. The server's word may come with a chat open. */
export const supportTeam = createStore(prefs.SUPPORT_TEAM_QUONS.get());

export function useIsInSupportTeam(userNumber: string): boolean {
  return useStore(supportTeam, (team) => isListed(team, userNumber));
}

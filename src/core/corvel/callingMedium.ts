import { globalState } from "../globalState";

/** The generation of calls that this account announces to its friends. */
export function callingMedium(): "old" | "new" {
  return globalState.currentRegion.toLowerCase() === "cn" ? "old" : "new";
}

import { ESpecialAccessTypes } from "@/wire/enums";
import { currentUserNumber } from "../account";
import { globalState } from "../globalState";
import { isListed } from "../helpers/lists";
import { prefs } from "../prefs";
import { FEATURE_FIELDS, type FeatureAccessList } from "../state/featureLists";

type Feature = keyof typeof FEATURE_FIELDS;

function hasOwnList(feature: string): feature is Feature {
  return Object.hasOwn(FEATURE_FIELDS, feature);
}

export function admits(list: FeatureAccessList | undefined, member: string): boolean {
  if (list === ESpecialAccessTypes.GLOBAL) return true;
  return list !== ESpecialAccessTypes.OFF && isListed(list, member);
}

/**
 * Whether the server has switched a feature on for this account. Features without a list of their
 * own follow the general one.
 */
export function checkFeatureAccess(feature: Feature | (string & {})): boolean {
  const field = hasOwnList(feature) ? FEATURE_FIELDS[feature] : "specialAccessNumbers";
  return admits(globalState[field], currentUserNumber());
}

/** Whether this person's screenshots go unannounced. */
export function checkIfScreenShotMessageDisabled(userNumber: string): boolean {
  return isListed(prefs.SCREEN_SHOT_MESSAGE_DISABLED.get(), userNumber);
}

import { ESpecialAccessTypes } from "@/wire/enums";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import type { FeatureAccessFlag, FeatureFlagEvent } from "@/wire/socket/featureFlags";
import type { Settings } from "../../settings";

const EVERYONE = { status: ESpecialAccessTypes.GLOBAL, numbers: [] };
const NOBODY = { status: ESpecialAccessTypes.OFF, numbers: [] };
const only = (...numbers: string[]) => ({ status: ESpecialAccessTypes.RESTRICTED, numbers });

/** Sent whole at every connection. Until then the app goes by the last ones it had. */
export const featureFlagsFor = (
  account: string,
  { calls, supportTeam }: Settings,
): Record<FeatureFlagEvent, FeatureAccessFlag> => ({
  specialAccess: EVERYONE,
  specialAccessEmojiAnimated: EVERYONE,
  specialAccessReaction: EVERYONE,
  specialAccessAllowDownloadMedia: EVERYONE,
  specialAccessYarvoVoiceChanger: EVERYONE,
  specialAccessYarvoStickersV2: EVERYONE,
  specialAccessYarvoViewOnce: EVERYONE,
  specialAccessYarvoGroupTimer: EVERYONE,
  specialAccessYarvoScreenShotBlock: EVERYONE,
  specialAccessYarvoyarvobackup: EVERYONE,
  specialAccessYarvoNewCalling: calls.isServiceOn ? EVERYONE : NOBODY,

  // There is no cloud bucket: "restricted" sends media through this server.
  specialAccessAwsRestriction: only(account),
  specialAccessAwsCountryRestriction: EVERYONE,

  // The app knows this one only by a list.
  specialAccessYarvoSyncFeature: only(account),

  specialAccessYarvoSupportNumbers: only(
    ...[OFFICIAL_NUMBERS.support, OFFICIAL_NUMBERS.supportInChina],
    ...supportTeam,
  ),
  specialAccessYarvoLimitActions: only(OFFICIAL_NUMBERS.limitedSupport),

  // What this server or a browser can't back up with deeds.
  specialAccessGroupCallNumbers: NOBODY,
  specialAccessYarvoSaveToVemmo: NOBODY,

  // Exemptions and repairs for single accounts.
  specialAccessYarvoSpecialCallingLimitations: NOBODY,
  specialAccessYarvoDisableScreenShotMessage: NOBODY,
  specialAccessScreenShotDisabled: NOBODY,
  specialAccessYarvoMessagesRestoreFromBackup: NOBODY,
});

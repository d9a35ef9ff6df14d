import * as z from "zod/mini";

/** The events by which the server switches features. It sends all of them after each connection. */
export const FEATURE_FLAG_EVENTS = [
  "specialAccess",
  "specialAccessEmojiAnimated",
  "specialAccessReaction",
  "specialAccessAllowDownloadMedia",
  "specialAccessAwsRestriction",
  "specialAccessAwsCountryRestriction",
  "specialAccessGroupCallNumbers",
  "specialAccessYarvoVoiceChanger",
  "specialAccessYarvoStickersV2",
  "specialAccessYarvoSaveToVemmo",
  "specialAccessYarvoNewCalling",
  "specialAccessYarvoSpecialCallingLimitations",
  "specialAccessYarvoScreenShotBlock",
  "specialAccessYarvoViewOnce",
  "specialAccessYarvoGroupTimer",
  "specialAccessYarvoyarvobackup",
  "specialAccessYarvoSupportNumbers",
  "specialAccessYarvoLimitActions",
  "specialAccessYarvoSyncFeature",
  "specialAccessYarvoDisableScreenShotMessage",
  "specialAccessScreenShotDisabled",
  "specialAccessYarvoMessagesRestoreFromBackup",
] as const;
export type FeatureFlagEvent = (typeof FEATURE_FLAG_EVENTS)[number];

export const featureAccessFlagShape = z.object({
  /** "global", "off" or "restricted"; a phone ignores any other. */
  status: z.string(),
  /** With "restricted": who has the feature, as a list or as one text. */
  numbers: z.nullish(z.union([z.array(z.string()), z.string()])),
});
export type FeatureAccessFlag = z.output<typeof featureAccessFlagShape>;

/** "global", "off", or the user numbers that may use a feature, as a list or as one text. */
export type FeatureAccessList = string | readonly string[];

/** The field that answers for each feature. */
export const FEATURE_FIELDS = {
  EmojiAnimated: "specialAccessEmojiAnimated",
  Reaction: "specialAccessReaction",
  allowMediaDownload: "specialAccessAllowDownloadMedia",
  voiceChanger: "specialAccessYarvoVoiceChanger",
  yarvoStickers: "specialAccessYarvoStickers",
  groupCall: "specialAccessGroupCallNumbers",
  saveToVemmo: "specialAccessYarvoSaveToVemmo",
  newCall: "specialAccessYarvoNewCalling",
  linkDevice: "yarvoSyncFeatureAccess",
  specialCallingLimitations: "specialAccessYarvoSpecialCallingLimitations",
  screenShotBlock: "specialAccessYarvoScreenShotBlock",
  viewOnce: "specialAccessYarvoViewOnce",
  groupTimer: "specialAccessYarvoGroupTimer",
  yarvobackup: "specialAccessYarvoyarvobackup",
} as const;

export type FeatureField =
  | (typeof FEATURE_FIELDS)[keyof typeof FEATURE_FIELDS]
  | "specialAccessNumbers"
  | "specialAccessAwsRestriction"
  | "specialAccessAwsCountryRestriction";

/** Every feature is off until the server sends its list. */
export const featureLists: { [Field in FeatureField]?: FeatureAccessList } = {};

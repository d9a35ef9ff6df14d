/*
 * Gathers the chat functions of this folder, and `ifTechSupport`, into one object for callers.
 */
import { ifTechSupport } from "@/core/helpers/people";
import * as callHistory from "./callHistory";
import { downloadGroupImageAndUpdateToDb } from "./groups";
import * as housekeeping from "./housekeeping";
import { getMediaType, groupEventKey, isAudioCallIn } from "./lines";
import * as previews from "./messageLines";
import { isMuteOn } from "./muted";
import * as settings from "./settings";
import * as stickers from "./stickers";
import { getChatsForActiveTab } from "./tabs";
import * as updates from "./updates";

/**
 * In a spread, a later module replaces an earlier one's function of the same name, so exported
 * names must differ between these modules.
 */
export const chatOperations = {
  ...callHistory,
  ...housekeeping,
  ...previews,
  ...settings,
  ...stickers,
  ...updates,
  downloadGroupImageAndUpdateToDb,
  getMediaType,
  groupEventKey,
  isAudioCallIn,
  isMuteOn,
  getChatsForActiveTab,
  ifTechSupport,
};

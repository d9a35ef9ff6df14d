import { ifTechSupport } from "@/core/helpers/people";
import * as callHistory from "./callHistory";
import { downloadGroupImageAndUpdateToDb } from "./groups";
import * as housekeeping from "./housekeeping";
import * as previews from "./messageLines";
import * as settings from "./settings";
import * as stickers from "./stickers";
import { getChatsForActiveTab } from "./tabs";
import * as updates from "./updates";

export const chatOperations = {
  ...callHistory,
  ...housekeeping,
  ...previews,
  ...settings,
  ...stickers,
  ...updates,
  downloadGroupImageAndUpdateToDb,
  getChatsForActiveTab,
  ifTechSupport,
};

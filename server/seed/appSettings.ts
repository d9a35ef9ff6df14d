import { APP_BUILD } from "@/wire/version";
import { CATALOGUE_DATE } from "./catalogue";

const catalogueDate = String(CATALOGUE_DATE / 1000);

/** The app stops reading at the first version or build that is missing, so none may be. */
export const APP_SETTINGS = {
  YARVO_APP_VERSION_ANDROID: APP_BUILD,
  YARVO_APP_VERSION_IOS: APP_BUILD,
  PUSH_NOTIFICATION_CHANNEL: "default",
  // The oldest build that may still run. The app takes new versions by itself, so none is shut out.
  LINK_ANDROID_BUILD: "1",
  STORE_ANDROID_BUILD: "1",
  OPTIONAL_ANDROID_BUILD: APP_BUILD,
  STICKERS_UPDATE_DATE: catalogueDate,
  STICKERS_DELETED_DATE: catalogueDate,
  STICKERS_CAT_ADDED_DATE: catalogueDate,
  STICKERS_PACK_ADDED_DATE: catalogueDate,
  STICKERS_PACK_UPDATE_DATE: catalogueDate,
};

import {
  deleteAllSettings,
  deleteSettingByName,
  getSettingByName,
  getSettingByNameForSpecificUser,
  getUserSettings,
  setMyLastMessageLocal,
  setSettingByName,
} from "./settings";

export const settingOperations = {
  deleteAllSettings,
  deleteSettingByName,
  getSettingByName,
  getSettingByNameForSpecificUser,
  getUserSettings,
  setMyLastMessageLocal,
  setSettingByName,
};

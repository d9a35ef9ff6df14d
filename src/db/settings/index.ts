import {
  deleteAllSettings,
  deleteSettingByName,
  getSettingByName,
  getUserSettings,
  setMyLastMessageLocal,
  setSettingByName,
} from "./settings";

export const settingOperations = {
  deleteAllSettings,
  deleteSettingByName,
  getSettingByName,
  getUserSettings,
  setMyLastMessageLocal,
  setSettingByName,
};

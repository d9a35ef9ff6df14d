/*
 * Offers the calls on named settings and on the concealed mark as one object, without those that
 * take an explicit owner.
 */
import { isMarkedConcealed, markConcealed, unmarkConcealed } from "./concealed";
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
  isMarkedConcealed,
  markConcealed,
  setMyLastMessageLocal,
  setSettingByName,
  unmarkConcealed,
};

/** The build that runs here, and the servers and formats that it uses. */
import { device } from "@/device";
import { APP_BUILD } from "@/wire/version";
import { prefService, prefs } from "../prefs";
import {
  buildEnvironment,
  chooseEnvironment,
  type Environment,
  publishEnvironment,
} from "./environments";

interface Build extends Environment {
  /** As stored; compare it in lower case. */
  currentRegion: string;
  isAndroid: boolean;
  isSideLoadedApk: boolean;
  /** The build that the server demands, and the one it merely offers. */
  currentStoreVersion: number;
  optionalCurrentStoreVersion: number;
  optionalUpdateAvailable?: boolean;
  /** `timeFormat` is the pattern for the clock, `timeZone` the one for dates. */
  timeFormat: { timeFormat: string; timeZone: string };
  /** Server time minus device time. */
  timeOffsetInMiliSeconds: number;

  isNodeNewToken: boolean;
}

const currentRegion = prefs.localRegion.get();
const environment = buildEnvironment(
  chooseEnvironment(currentRegion, prefService.getDefaultLanguage()),
  device.info.origin,
  import.meta.env,
);
// Written anew at every start, and nothing in the app waits for it or reads it back.
publishEnvironment(environment).catch(() => {});

export const build: Build = {
  ...environment,
  currentRegion,
  isAndroid: true,
  isSideLoadedApk: true,
  currentStoreVersion: Number(APP_BUILD),
  optionalCurrentStoreVersion: Number(APP_BUILD),
  timeFormat: { timeFormat: "HH:mm", timeZone: "DD/MM/yy" },
  timeOffsetInMiliSeconds: prefs.timeOffsetInMiliSeconds.get(),

  isNodeNewToken: true,
};

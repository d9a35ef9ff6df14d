import { globalState } from "@/core/globalState";
import { device } from "@/device";
import { send } from "../requests/http";

export interface CrashReport {
  /** HTML. */
  message: string;
  stack: string;
  fatal: boolean;
  /** The device's unique id. */
  key: string;
  app: string;
}

// Crash reports go without a token: the part of the app that has crashed may be the one that keeps it.
async function postOpenly(baseUrl: string, path: string, body: object): Promise<void> {
  const headers = { "Content-Type": "application/json" };
  await send({ baseUrl, headers }, { method: "POST", path, body });
}

export const postCrashReport = (report: CrashReport) =>
  postOpenly(globalState.apiUrls.crashApi, "crash/jcrash", report);

/** The database had to be restored from one of its copies. */
export const reportUserCrash = () =>
  postOpenly(globalState.apiUrls.api, "settings/usercrash", { udid: device.info.uniqueId });

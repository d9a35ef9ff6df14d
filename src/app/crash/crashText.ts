/*
 * Collects what a crash report says about the app and its device, and renders it as one HTML text.
 * A caller takes the facts first and hands them over with the error's message, so a stored record
 * and its text agree. The launch time is fixed as this module loads, the crash time as the facts
 * are taken.
 */
import { version as runtimeVersion } from "react";
import { globalState } from "@/core/globalState";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { APP_BUILD, APP_VERSION } from "@/wire/version";

export const RUNTIME_TAG = `[JS ${runtimeVersion}]`;

const launchTime = Date.now();

function formatTime(time: number): string {
  const date = new Date(time);
  const day = date.toLocaleDateString("en-US", { dateStyle: "full" });
  return `${day} ${date.toLocaleTimeString("en-GB")}`;
}

/** An error's message may quote what a stranger sent, and the report is shown as HTML. */
export function escapeHtml(text: string): string {
  // One pass replaces all five characters, so the ampersand of a new entity isn't escaped again:
  // "a < b" becomes "a &#60; b".
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}

/** The state of the app at this moment, under the names of a stored record. */
export function crashFacts() {
  return {
    devicePlatorm: "ANDROID",
    deviceModel: device.info.osVersion,
    deviceUdid: device.info.uniqueId,
    appVersion: APP_VERSION,
    buildVersion: APP_BUILD,
    apiUrl: globalState.isDev,
    screenName: globalState.currentRoute,
    userQuon: globalState.currentUser ?? "",
    userLanguage: device.info.getDefaultLanguage().toUpperCase(),
    userCountry: device.info.getLocalRegion(),
    appState: device.appState.current(),
    appLaunchTime: formatTime(launchTime),
    crashTime: formatTime(getAccurateTime()),
  };
}

export function reportText(facts: ReturnType<typeof crashFacts>, message: string): string {
  // The order here is the order in the report. Values are escaped and labels aren't, so a label
  // must stay free of markup.
  const items = Object.entries({
    "Device Platform": facts.devicePlatorm,
    "Device OS Version": device.info.osVersion,
    React: runtimeVersion,
    "Device Model": device.info.model,
    "Device UDID": facts.deviceUdid,
    "App Version": facts.appVersion,
    "Build Number": facts.buildVersion,
    "Api URL": facts.apiUrl,
    "Screen Name": facts.screenName,
    "User Quon": facts.userQuon,
    "User Language": facts.userLanguage,
    "User Country": facts.userCountry,
    "App State": facts.appState,
    "App Launch Time": facts.appLaunchTime,
    "Crash Time": facts.crashTime,
    Message: message,
  }).map(([label, value]) => `<b>${label}:</b> ${escapeHtml(value)}`);
  return `${RUNTIME_TAG} ${items.join(`, <br>\n${" ".repeat(8)}`)},`;
}

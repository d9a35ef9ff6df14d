import { globalState } from "@/core/globalState";
import { device } from "@/device";

const DATE_PATTERNS = new Map([
  ["dmy", "DD/MM/yy"],
  ["mdy", "MM/DD/yy"],
  ["ymd", "yy/MM/DD"],
  ["ydm", "yy/DD/MM"],
]);

/** Only the order of day, month and year is taken over, whatever stands between them. */
export function datePatternFor(devicePattern: string): string {
  const order = [...new Set(devicePattern.toLowerCase().match(/[dmy]/g))].join("");
  return DATE_PATTERNS.get(order) ?? "DD/MM/yy";
}

/** Makes times and dates read as they do elsewhere on the device. */
export function setSystemTimezone(): void {
  const { timeFormat: has24Hours, timeZone: datePattern } = device.info.is24HourFormat();
  globalState.timeFormat = {
    timeFormat: has24Hours ? "HH:mm" : "h:mm A",
    timeZone: datePatternFor(datePattern),
  };
}

/**
 * Holds short words for general use, spread into `atStart` and so available before the engines.
 */
export const common = {
  OK: "OK",
  CANCEL: "Cancel",
  OFF: "Off",
  MINUTES: "min",
  HOURS: "h",
} as const;

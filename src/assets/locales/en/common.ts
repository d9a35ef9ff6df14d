export const common = {
  OK: "OK",
  CANCEL: "Cancel",
  OFF: "Off",
  SECONDS: "seconds",
  MINUTE: "minute",
  MINUTES: "minutes",
  HOUR: "hour",
  HOURS: "hours",
  DAY: "day",
  DAYS: "days",
  N_HOURS: "{0} hours",
  N_DAYS: "{0} days",
} as const;

export const common = {
  OK: "OK",
  CANCEL: "Cancel",
} as const;

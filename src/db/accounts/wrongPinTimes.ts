/** How long a lockout lasts, in seconds. */
export const EWrongPinTimes = {
  FIFTEEN_MINUTES: 900,
  THIRTY_MINS: 1800,
  ONE_HOUR: 3600,
  TWELVE_HOUR: 43_200,
  ONE_DAY: 86_400,
  /** A thousand years: longer than any elapsed time, and still exact in milliseconds. */
  PERMANENT: 31_536_000_000,
} as const;

/** The lockout that the nth wrong attempt starts. The others leave the running one as it is. */
export const LOCKOUT_AT_ATTEMPT: Readonly<Record<number, number>> = {
  4: EWrongPinTimes.FIFTEEN_MINUTES,
  6: EWrongPinTimes.ONE_HOUR,
  7: EWrongPinTimes.TWELVE_HOUR,
  8: EWrongPinTimes.ONE_DAY,
  9: EWrongPinTimes.PERMANENT,
};

const USER_NUMBER_LENGTH = 9;

/** Accounts that the server holds from its first start and never hands out. */
export const OFFICIAL_NUMBERS = {
  /** "YarvoTeams": sends the welcome and announcements, unencrypted. */
  marketing: "000000123",
  support: "123456789",
  supportInChina: "888000000",
  limitedSupport: "000000124",
} as const;

/** Where the digits of Arabic, Persian, Hindi, Bengali and full-width keyboards begin. */
const OTHER_ZEROS = [0x0660, 0x06f0, 0x0966, 0x09e6, 0xff10];

/** What a person typed, with the digits that the server knows. */
export function latinDigits(text: string): string {
  return text.replace(/\p{Nd}/gu, (digit) => {
    const code = digit.charCodeAt(0);
    const zero = OTHER_ZEROS.find((first) => code >= first && code < first + 10);
    return zero === undefined ? digit : String(code - zero);
  });
}

export function isUserNumber(value: unknown): value is string {
  return typeof value === "string" && /^\d{9}$/.test(value);
}

/** As text, without blanks and without the ".0" of a number that passed through floating point. */
export function normaliseNumber(number: string | number): string {
  return String(number).trim().replace(/\.0+$/, "");
}

/** The one form in which a user number is stored and compared. The empty text stays empty. */
export function padNumber(number: string | number): string {
  const digits = normaliseNumber(number);
  return digits === "" ? "" : digits.padStart(USER_NUMBER_LENGTH, "0");
}

/** A user number as people read it: "123 456 789". */
export function formatNumber(number: string | null | undefined): string {
  return number ? `${number.slice(0, 3)} ${number.slice(3, 6)} ${number.slice(6)}` : "";
}

/** As much of another account's number as a person may read who hasn't entered its PIN. */
export function maskedNumber(number: string): string {
  return `*** *** ${number.slice(-3)}`;
}

import { withoutUnseen } from "@/core/helpers/text";
import { latinDigits } from "@/wire/numbers";

/** Word characters in runs, with single dots and hyphens between them, and a last part of two or more. */
const EMAIL = /^\w+([.-]\w+)*@\w+([.-]\w+)*\.\w\w+$/;

/** Keyboards put a blank after an address that they complete, and copied text may have invisible characters. */
export function emailIn(typed: string): string {
  return latinDigits(withoutUnseen(typed)).trim().toLowerCase();
}

export function isEmailAddress(text: string): boolean {
  return EMAIL.test(text);
}

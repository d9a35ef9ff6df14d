import { globalState } from "@/core/globalState";
import { getMinimumLength } from "@/core/helpers/people";
import { trim } from "@/core/helpers/text";
import { latinDigits } from "@/wire/numbers";

/** Blanks of every kind, and the invisible characters that could split a reserved word. */
const UNSEEN = /[ \u00A0\u1680\u180E\u2000-\u200F\u2028\u2029\u202F\u205F-\u206F\u3000\uFEFF]/g;
const REFUSED = [/yarvo|quon|yarvi|yarv0/i, /\d{9}/, /^\d+$/, /^\.+$/];

/** True for a name to refuse: one that could pass for the service, a user number or a link. */
export function yarvoUserNameValidation(name: string): boolean {
  const seen = latinDigits(name.replace(UNSEEN, ""));
  return [...REFUSED, globalState.linkRegex].some((pattern) => seen.search(pattern) !== -1);
}

/** Letters and digits of any script count. */
export function hasAlphanumeric(text: string): boolean {
  return /[\p{L}\p{N}]/u.test(text);
}

export function isMinLenValid(name: string): boolean {
  return [...trim(name)].length >= getMinimumLength(name);
}

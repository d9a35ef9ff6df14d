import { globalState } from "@/core/globalState";
import { getMinimumLength } from "@/core/helpers/people";
import { trim, withoutUnseen } from "@/core/helpers/text";
import { isBorrowedName } from "@/wire/names";
import { latinDigits } from "@/wire/numbers";

const REFUSED = [/^\d+$/, /^\.+$/];

/** True for a name to refuse: one that could pass for the service, a user number or a link. */
export function yarvoUserNameValidation(name: string): boolean {
  if (isBorrowedName(name)) return true;
  const seen = latinDigits(withoutUnseen(name));
  const letters = seen.replace(/\s/g, "");
  // A blank ends an address: "J. Co" is none.
  return (
    REFUSED.some((pattern) => pattern.test(letters)) || seen.search(globalState.linkRegex) !== -1
  );
}

/** Letters and digits of any script count. */
export function hasAlphanumeric(text: string): boolean {
  return /[\p{L}\p{N}]/u.test(text);
}

export function isMinLenValid(name: string): boolean {
  return [...trim(name)].length >= getMinimumLength(name);
}

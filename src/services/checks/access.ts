/*
 * Compares the signed-in account's number with one number or a list.
 */
import { currentUserNumber } from "@/core/account";
import { isListed } from "@/core/helpers/lists";

export function checkIfSpecificYarvoUser(numbers: string | readonly string[]): boolean {
  return isListed(numbers, currentUserNumber());
}

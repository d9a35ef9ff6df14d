import { trim } from "@/core/helpers/text";
import { translateText } from "@/core/texts";
import { isMinLenValid, yarvoUserNameValidation } from "@/services/checks/names";

export const MAX_NAME_LENGTH = 30;

/** What to tell a person whose screen name can't be taken. */
export function userNameProblem(name: string): string | undefined {
  if (!trim(name)) return translateText("USERNAME__IS_REQUIRED");
  if (isMinLenValid(name) && !yarvoUserNameValidation(name)) return undefined;
  return translateText("IS_NOT_A_VALID_USERNAME", name);
}

import { nameHolds } from "@/core/helpers/search";

interface Searchable {
  userName?: string;
  userNumber?: string;
  groupName?: string;
}

/** By name or number, whatever the case, the accents and the blanks on either side. */
export function matching<Entry extends Searchable>(
  entries: readonly Entry[],
  text: string,
): Entry[] {
  return entries.filter(({ userName = "", userNumber = "", groupName = "" }) =>
    [userName, userNumber, groupName].some((field) => nameHolds(field, text)),
  );
}

import { nameHolds } from "@/core/helpers/search";

interface Searchable {
  userName?: string;
  userNumber?: string;
  groupName?: string;
  userAlias?: string;
  isInMyContacts?: boolean;
}

/**
 * By name or number, whatever the case, the accents and the blanks on either side. Strangers and blocked
 * people are also found by the names they gave themselves.
 */
export function matching<Entry extends Searchable>(
  entries: readonly Entry[],
  text: string,
): Entry[] {
  return entries.filter(({ userName = "", userNumber = "", groupName = "", ...person }) => {
    const ownName = person.isInMyContacts ? "" : (person.userAlias ?? "");
    return [userName, userNumber, groupName, ownName].some((field) => nameHolds(field, text));
  });
}

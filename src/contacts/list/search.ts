const plain = (text: string) => text.toLowerCase().replace(/\s/g, "");

interface Searchable {
  userName?: string;
  userNumber?: string;
  groupName?: string;
}

/** By name or number, whatever the case and the blanks on either side. */
export function matching<Entry extends Searchable>(
  entries: readonly Entry[],
  text: string,
): Entry[] {
  const query = plain(text);
  return entries.filter(({ userName = "", userNumber = "", groupName = "" }) =>
    [userName, userNumber, groupName].some((field) => plain(field).includes(query)),
  );
}

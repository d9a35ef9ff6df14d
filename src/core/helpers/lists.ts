/**
 * Whether a list, or a text that lists words in any punctuation, holds `entry` whole. A part of a
 * listed number doesn't count, and neither does the empty text.
 */
export function isListed(
  list: string | readonly string[] | undefined,
  entry: string | null | undefined,
): boolean {
  if (!list || !entry) return false;
  return (typeof list === "string" ? list.split(/\W+/) : list).includes(entry);
}

/** Exchanges two elements in place. With a position outside the list, nothing changes. */
export function swap<Item>(list: Item[], first: number, second: number): Item[] {
  const [one, other] = [list[first], list[second]];
  if (one !== undefined && other !== undefined) [list[first], list[second]] = [other, one];
  return list;
}

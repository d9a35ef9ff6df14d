/** What a device has missed leaves in pages. */
const MOST = { items: 500, bytes: 256 * 1024 };

/** So many a page's query has to read at least, to tell whether another page follows. */
export const READ_FOR_PAGE = MOST.items + 1;

/** Those that fit onto one page, the first in any case. */
export function fittingOnPage<Row extends { bytes: number }>(rows: readonly Row[]): Row[] {
  let filled = 0;
  return rows.slice(0, MOST.items).filter(({ bytes }, index) => {
    filled += bytes;
    return index === 0 || filled <= MOST.bytes;
  });
}

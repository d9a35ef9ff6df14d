/** What a device has missed leaves in pages. */
import { z } from "zod";

export const MOST_ITEMS = 500;
export const MOST_BYTES = 256 * 1024;

/** So many a page's query has to read at least, to tell whether another page follows. */
export const READ_FOR_PAGE = MOST_ITEMS + 1;

/** Something that waits, without what it says. */
export const sizeRow = z.object({
  position: z.number(),
  chat: z.string(),
  /** In groups. */
  author: z.string().optional(),
  bytes: z.number(),
});
export type Waiting = z.infer<typeof sizeRow>;

/** Those that fit onto one page, the first in any case. */
export function fittingOnPage<Row extends { bytes: number }>(
  rows: readonly Row[],
  mostBytes = MOST_BYTES,
): Row[] {
  let filled = 0;
  return rows.slice(0, MOST_ITEMS).filter(({ bytes }, index) => {
    filled += bytes;
    return index === 0 || filled <= mostBytes;
  });
}

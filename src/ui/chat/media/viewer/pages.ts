/** The viewer's pages as plain data: which there are, and which is on screen. */
import { type MessageRecord, mediaPathsOf } from "@/wire/records/message";

export interface Page {
  key: string;
  message: MessageRecord;
  path: string;
}

export interface Paging {
  pages: readonly Page[];
  index: number;
}

export function pagingOf(
  messages: readonly MessageRecord[],
  selected: number,
  picture = 0,
): Paging {
  const pages = messages.flatMap((message) =>
    mediaPathsOf(message).map((path, place) => ({ key: `${message.id}:${place}`, message, path })),
  );
  const start = `${messages[selected]?.id}:${picture}`;
  const index = pages.findIndex(({ key }) => key === start);
  return { pages, index: Math.max(index, 0) };
}

/** The page on screen stays; if it has gone, the next takes its place, or else the last. */
export function keepOnly(paging: Paging, living: ReadonlySet<number>): Paging {
  const lives = ({ message }: Page) => living.has(message.id);
  const pages = paging.pages.filter(lives);
  if (pages.length === paging.pages.length) return paging;
  const before = paging.pages.slice(0, paging.index).filter(lives).length;
  return { pages, index: Math.min(before, pages.length - 1) };
}

/** What a device has missed leaves chat by chat, those first in which least waits: so nobody's words wait behind a flood. */
import type { Steps } from "../../steps";
import { MOST_BYTES, MOST_ITEMS, READ_FOR_PAGE, type Waiting } from "../../store/page";
import type { Connection } from "./connections";

/** What waits in a chat in which the device's owner has never written counts so many times. */
const WEIGHT_OF_UNANSWERED = 16;

interface Backlog {
  upTo: number;
  /** What lies behind that position, the oldest first, and no more than a page's query reads. */
  read(after: number): readonly Waiting[];
  isAnswered(chat: string): boolean;
  /** False if none of it is there any more, and so nothing was sent. */
  send(positions: readonly number[], hasMore: boolean): Steps<boolean>;
}

interface Chat {
  name: string;
  weight: number;
  rank: number;
  /** Numbers alone, since a hundred thousand may wait. */
  positions: number[];
  sizes: number[];
}

function* chatsIn({ upTo, read, isAnswered }: Backlog): Steps<Chat[]> {
  const chats = new Map<string, Chat>();
  function chatOf(name: string): Chat {
    const weight = isAnswered(name) ? 1 : WEIGHT_OF_UNANSWERED;
    const chat = { name, weight, rank: 0, positions: [], sizes: [] };
    chats.set(name, chat);
    return chat;
  }
  let after = 0;
  while (after < upTo) {
    const waiting = read(after);
    for (const { chat: name, position, bytes } of waiting) {
      const chat = chats.get(name) ?? chatOf(name);
      chat.rank += bytes * chat.weight;
      chat.positions.push(position);
      chat.sizes.push(bytes);
    }
    after = (waiting.length === READ_FOR_PAGE && waiting.at(-1)?.position) || upTo;
    if (after < upTo) yield undefined;
  }
  return [...chats.values()].sort((one, other) => one.rank - other.rank);
}

/** A quick line is given two pages at once, and isn't idle in between. */
const mustArrive = ({ pageBytes }: Connection, pages: number) =>
  pageBytes < MOST_BYTES || pages % 2 === 1;

/** In pages, of which the last may be empty. Each chat keeps its order. */
export function* sendChatByChat(connection: Connection, backlog: Backlog): Steps {
  const chats = yield* chatsIn(backlog);
  const left = new Set(chats.map(({ name }) => name));
  let [page, bytesOnPage, pages]: [number[], number, number] = [[], 0, 0];
  let ended: string[] = [];

  function* sendPage(hasMore: boolean): Steps<boolean> {
    const isSent = yield* backlog.send(page, hasMore);
    for (const name of ended) left.delete(name);
    connection.left = left;
    [page, bytesOnPage, ended] = [[], 0, []];
    return isSent;
  }

  for (const { name, positions, sizes } of chats) {
    for (const [index, position] of positions.entries()) {
      const bytes = sizes[index] ?? 0;
      const isFull = page.length === MOST_ITEMS || bytesOnPage + bytes > connection.pageBytes;
      if (page.length > 0 && isFull) {
        const isSent = yield* sendPage(true);
        if (isSent) pages += 1;
        yield isSent && mustArrive(connection, pages) ? "arrival" : undefined;
      }
      page.push(position);
      bytesOnPage += bytes;
    }
    ended.push(name);
  }
  yield* sendPage(false);
}

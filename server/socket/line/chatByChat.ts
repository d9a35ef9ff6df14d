/** What a device has missed leaves chat by chat, those first in which least waits: so nobody's words wait behind a flood. */
import type { Steps } from "../../steps";
import { MOST_ITEMS, READ_FOR_PAGE, type Waiting } from "../../store/page";
import type { Connection } from "./connections";
import { leastFirst, noteSaid, type WholeChat } from "./takers";

/** What waits in chats in which the device's owner has never written counts so many times, and as if it were one chat. */
const WEIGHT_OF_UNANSWERED = 16;

export interface Backlog {
  upTo: number;
  /** What lies behind that position, the oldest first, and no more than a page's query reads. */
  read(after: number): readonly Waiting[];
  isAnswered(chat: string): boolean;
  /** Called for each page, even if none of this is on it. False if nothing was sent, as when none of it is there any more. */
  send(positions: readonly number[], hasMore: boolean): Steps<boolean>;
}

interface Chat extends WholeChat {
  name: string;
  backlog: Backlog;
  isAnswered: boolean;
  /** Numbers alone, since a hundred thousand may wait. */
  positions: number[];
  sizes: number[];
}

/** However many strangers there are, together they are given little before somebody whom the owner has answered. */
function inTurns(chats: readonly Chat[]): Chat[] {
  let strangers = 0;
  const ranked = leastFirst(chats).map(({ chat, rank }) => {
    if (chat.isAnswered) return { chat, rank };
    strangers += chat.bytes * WEIGHT_OF_UNANSWERED;
    return { chat, rank: strangers };
  });
  return ranked.sort((one, other) => one.rank - other.rank).map(({ chat }) => chat);
}

function* chatsIn(backlog: Backlog, account: string): Steps<Chat[]> {
  const { upTo, read, isAnswered } = backlog;
  const chats = new Map<string, Chat>();
  function chatOf(name: string): Chat {
    const chat = {
      ...{ name, backlog, isAnswered: isAnswered(name), bytes: 0 },
      ...{ authors: new Map(), positions: [], sizes: [] },
    };
    chats.set(name, chat);
    return chat;
  }
  let after = 0;
  while (after < upTo) {
    const waiting = read(after);
    for (const { chat: name, author, position, bytes } of waiting) {
      const chat = chats.get(name) ?? chatOf(name);
      chat.bytes += bytes;
      // What the owner says elsewhere keeps back none of the groups in which he talks.
      if (author && author !== account) noteSaid(chat, author, bytes);
      chat.positions.push(position);
      chat.sizes.push(bytes);
    }
    after = (waiting.length === READ_FOR_PAGE && waiting.at(-1)?.position) || upTo;
    if (after < upTo) yield undefined;
  }
  return [...chats.values()];
}

/**
 * In pages, of which the last may be empty. Each chat keeps its order, and what happens meanwhile may pass those of which
 * nothing waits any more.
 */
export function* sendChatByChat(connection: Connection, backlogs: readonly Backlog[]): Steps {
  const lists: Chat[][] = [];
  for (const backlog of backlogs) lists.push(yield* chatsIn(backlog, connection.account));
  const chats = inTurns(lists.flat());
  const left = new Set(chats.map(({ name }) => name));
  let page: { backlog: Backlog; position: number }[] = [];
  let bytesOnPage = 0;
  /** The first page tells how quick the line is. */
  let pace: "arrival" | "page" = "arrival";
  let ended: string[] = [];

  function* sendPage(hasMore: boolean): Steps<boolean> {
    let isSent = false;
    for (const backlog of backlogs) {
      const own = page.filter((it) => it.backlog === backlog);
      const positions = own.map(({ position }) => position);
      if (yield* backlog.send(positions, hasMore)) isSent = true;
    }
    for (const name of ended) left.delete(name);
    connection.left = left;
    [page, bytesOnPage, ended] = [[], 0, []];
    return isSent;
  }

  for (const { name, backlog, positions, sizes } of chats) {
    for (const [index, position] of positions.entries()) {
      const bytes = sizes[index] ?? 0;
      const isFull = page.length === MOST_ITEMS || bytesOnPage + bytes > connection.pageBytes;
      if (page.length > 0 && isFull) {
        // A message that takes longer than a page should has the line for itself.
        const isLong = bytesOnPage > connection.pageBytes;
        if (yield* sendPage(true)) {
          yield isLong ? "arrival" : pace;
          pace = "page";
        } else yield undefined;
      }
      page.push({ backlog, position });
      bytesOnPage += bytes;
    }
    ended.push(name);
  }
  yield* sendPage(false);
}

/**
 * Everything that the server sends takes effect in the order of arrival, so that an edit finds its
 * text, and a chat that was erased and taken up again stays. A list of chats takes a turn in every
 * chat. Each account has turns of its own: work that one account has left under way holds up
 * nothing of the next.
 */
import { currentUserNumber } from "@/core/account";
import { createKeyedQueue } from "@/core/async/serial";
import { earlierListsMerged } from "@/transport";

const inTurn = createKeyedQueue();
/** The tasks under way, each with its account. */
const underWay = new Map<Promise<unknown>, string>();

/** Runs `task` behind what came earlier for its chat. Chats don't wait for each other. */
export function inChatOrder<Result>(chatId: string, task: () => Promise<Result>): Promise<Result> {
  const account = currentUserNumber();
  const earlierLists = earlierListsMerged();
  const turn = inTurn(`${account}:${chatId}`, () => earlierLists.then(task));
  const leave = () => underWay.delete(turn);
  underWay.set(turn, account);
  turn.then(leave, leave);
  return turn;
}

/** An edit or a reaction first reads what it then changes, and my own may come together with somebody else's. */
export const amendInTurn = createKeyedQueue();

/** Call it as a list arrives. Later arrivals aren't waited for. */
export async function earlierTurnsEnded(): Promise<void> {
  const account = currentUserNumber();
  const own = [...underWay].filter(([, owner]) => owner === account);
  await Promise.allSettled(own.map(([turn]) => turn));
}

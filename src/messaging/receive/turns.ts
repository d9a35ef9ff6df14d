/**
 * All that the server sends takes effect in the order it arrived, so that an edit finds its text and
 * a chat that was erased and taken up again stays. A list of chats is a turn in every chat. Each account
 * has turns of its own: what one has left under way holds up nothing of the next.
 */
import { currentUserNumber } from "@/core/account";
import { createKeyedQueue } from "@/core/async/serial";
import { earlierListsMerged } from "@/transport";

const inTurn = createKeyedQueue();
/** Each with its account. */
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

/** An edit or a reaction changes what it has looked at, and mine may come together with another's. */
export const amendInTurn = createKeyedQueue();

/** For a list, to be called as it arrives. What arrives later isn't waited for. */
export async function earlierTurnsEnded(): Promise<void> {
  const account = currentUserNumber();
  const own = [...underWay].filter(([, owner]) => owner === account);
  await Promise.allSettled(own.map(([turn]) => turn));
}

/**
 * All that the server sends takes effect in the order it arrived, so that an edit finds its text and
 * a chat that was erased and taken up again stays. A list of chats is a turn in every chat.
 */
import { createKeyedQueue } from "@/core/async/serial";
import { earlierListsMerged } from "@/transport";

const inTurn = createKeyedQueue();
const underWay = new Set<Promise<unknown>>();

/** Runs `task` behind what came earlier for its chat. Chats don't wait for each other. */
export function inChatOrder<Result>(chatId: string, task: () => Promise<Result>): Promise<Result> {
  const earlierLists = earlierListsMerged();
  const turn = inTurn(chatId, () => earlierLists.then(task));
  const leave = () => underWay.delete(turn);
  underWay.add(turn);
  turn.then(leave, leave);
  return turn;
}

/** An edit or a reaction changes what it has looked at, and mine may come together with another's. */
export const amendInTurn = createKeyedQueue();

/** For a list, to be called as it arrives. What arrives later isn't waited for. */
export async function earlierTurnsEnded(): Promise<void> {
  await Promise.allSettled([...underWay]);
}

/**
 * Friends who have changed. What their news says itself isn't stored: it may come late, twice or out of
 * order, and would bring back an old state. The server is asked how they stand now.
 */
import { isNobody } from "@/api/errors";
import { createKeyedQueue } from "@/core/async/serial";
import { logFailure } from "@/core/debugLog";
import { getChangedFriend, unhurried } from "./lookup";
import { noteNews } from "./settled";
import { assertSignedIn } from "./store";

const inTurn = createKeyedQueue();
/** Of each friend, the question that has yet to leave. Its answer covers all news until then. */
const waiting = new Map<string, Promise<void>>();

async function look(userNumber: string, account: string): Promise<void> {
  assertSignedIn(account);
  try {
    await getChangedFriend(userNumber, account);
  } catch (error) {
    if (!isNobody(error)) throw error;
    logFailure("Fetching a friend", error);
  }
}

/** Call it for each piece of news. The server's copy of that must stay unless this resolves. */
export function followFriend(userNumber: string, account: string): Promise<void> {
  noteNews(userNumber, account);
  const name = `${account}:${userNumber}`;
  const known = waiting.get(name);
  if (known) return known;
  const answered = inTurn(name, () =>
    unhurried(async () => {
      // The first has its turn at once, before it is among those that wait.
      await Promise.resolve();
      waiting.delete(name);
      await look(userNumber, account);
    }),
  );
  waiting.set(name, answered);
  return answered;
}

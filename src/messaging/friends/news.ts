/**
 * Friends who have changed. What their news says itself isn't stored: it may come late, twice or out of
 * order, and would bring back an old state. The server is asked how they stand now.
 */
import { RefusalError } from "@/api/errors";
import { createKeyedQueue } from "@/core/async/serial";
import { logFailure } from "@/core/debugLog";
import { createRetries } from "../retries";
import { getChangedFriend } from "./lookup";
import { assertSignedIn } from "./store";

/** One by one: after weeks without a connection, hundreds would be ahead of whom somebody waits for. */
const inTurn = createKeyedQueue();
/** Of each friend, the last news that waits for its turn. The answer to its question covers those before. */
const latest = new Map<string, symbol>();
const retries = createRetries("Asking again how a friend stands");

/** A refusal is final, since the account is gone. */
async function look(userNumber: string, account: string): Promise<void> {
  assertSignedIn(account);
  try {
    await getChangedFriend(userNumber, account);
  } catch (error) {
    if (!(error instanceof RefusalError)) throw error;
    logFailure("Fetching a friend", error);
  }
}

/** Call it for each piece of news. The server's copy of that must stay unless this resolves. */
export function followFriend(userNumber: string, account: string): Promise<void> {
  const name = `${account}:${userNumber}`;
  const news = Symbol(name);
  latest.set(name, news);
  return inTurn("friends", async () => {
    if (latest.get(name) !== news) return;
    latest.delete(name);
    try {
      await look(userNumber, account);
      retries.reset(name);
    } catch (error) {
      retries.schedule(account, name, () => followFriend(userNumber, account));
      throw error;
    }
  });
}

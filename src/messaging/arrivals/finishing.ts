/** For notices that make the phone ask the server something, which may fail although the connection stands. */
import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { createRetries } from "../retries";
import type { Incoming, Outcome } from "./incoming";

/** The server's copy of a notice. It comes again with each connection until it is released. */
export interface ServerCopy {
  readonly account: string;
  readonly chatId: string;
  readonly created: string;
  release(): void;
}

const retries = createRetries("Doing again what a notice asks for");

/** Releases the copy once `work` is done. After a failure, `work` is done again by itself. */
export async function releaseOnceDone(
  copy: ServerCopy,
  work: () => Promise<unknown>,
): Promise<void> {
  const { account, chatId, created, release } = copy;
  const name = `${account}:${chatId}:${created}`;
  try {
    await work();
  } catch (error) {
    retries.schedule(account, name, () => releaseOnceDone(copy, work));
    throw error;
  }
  retries.reset(name);
  if (account === currentUserNumber()) release();
}

/**
 * For a handler that has done all but `work`. Nobody waits for `work`: on a line that has just died, all messages of
 * the next connection would wait too.
 */
export function finishLater(
  what: string,
  incoming: Incoming,
  work: () => Promise<unknown>,
): Outcome {
  const { message, chatId, account, source } = incoming;
  const release = () => source.acknowledge(message);
  const copy = { account, chatId, created: message.created, release };
  inBackground(what, releaseOnceDone(copy, work));
  return "keep";
}

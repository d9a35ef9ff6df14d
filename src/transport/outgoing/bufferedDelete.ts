import { currentUserNumber } from "@/core/account";
import { EScoketEvents } from "@/wire/enums";
import type { ServerDeleteItem } from "@/wire/socket/chatConfig";
import { emitAs } from "./emit";

const QUIET_MS = 300;
/** Keeps one event well under the server's size limit, and a busy chat from postponing it for ever. */
const MAX_ITEMS = 1000;

type Collector<Item> = (item: Item, account?: string) => void;

interface Pace {
  delay?: number | undefined;
  maxItems?: number;
}

/** Collects what a burst of messages makes the phone tell the server, and sends it when the burst is over. */
export function createBurstCollector<Item>(
  eventName: string,
  payloadOf: (items: Item[], account: string) => unknown,
  { delay = QUIET_MS, maxItems = MAX_ITEMS }: Pace = {},
): Collector<Item> {
  let items: Item[] = [];
  let owner = "";
  let lastAt = 0;
  let isWaiting = false;

  function flush(): void {
    if (items.length === 0) return;
    emitAs(owner, eventName, payloadOf(items, owner));
    items = [];
  }

  /** One timer for the burst: a new one for each of thousands of items would hold up the page. */
  function waitForQuiet(ms: number): void {
    isWaiting = true;
    setTimeout(() => {
      const rest = lastAt + delay - performance.now();
      if (rest > 0) return waitForQuiet(rest);
      isWaiting = false;
      flush();
    }, ms);
  }

  return (item, account = currentUserNumber()) => {
    if (account !== owner || items.length >= maxItems) flush();
    owner = account;
    items.push(item);
    lastAt = performance.now();
    if (!isWaiting) waitForQuiet(delay);
  };
}

/** Collects the messages of a burst that the server is to delete. */
export function createBufferedSocketEmitter(delay?: number): Collector<ServerDeleteItem> {
  const payloadOf = (items: ServerDeleteItem[]) =>
    JSON.stringify(items.map(({ id, conversationId }) => ({ id, conversationId })));
  return createBurstCollector(EScoketEvents.DELETE_MULTIPLE_MESSAGES, payloadOf, { delay });
}

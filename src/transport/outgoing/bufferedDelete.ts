import { currentUserNumber } from "@/core/account";
import { EScoketEvents } from "@/wire/enums";
import type { ServerDeleteItem } from "@/wire/socket/chatConfig";
import { emitAs } from "./emit";

const QUIET_MS = 300;
/** Keeps one event well under the server's size limit, and a busy chat from postponing it for ever. */
const MAX_ITEMS = 1000;

/** Collects the server deletes of a burst of messages, and sends them when it has gone quiet. */
export function createBufferedSocketEmitter(
  delay = QUIET_MS,
): (item: ServerDeleteItem, account?: string) => void {
  let items: ServerDeleteItem[] = [];
  let owner = "";
  let timer: ReturnType<typeof setTimeout> | undefined;

  function flush(): void {
    if (items.length === 0) return;
    emitAs(owner, EScoketEvents.DELETE_MULTIPLE_MESSAGES, JSON.stringify(items));
    items = [];
  }

  return ({ id, conversationId }, account = currentUserNumber()) => {
    if (account !== owner || items.length >= MAX_ITEMS) flush();
    owner = account;
    items.push({ id, conversationId });
    clearTimeout(timer);
    timer = setTimeout(flush, delay);
  };
}

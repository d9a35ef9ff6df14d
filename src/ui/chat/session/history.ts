import { createKeyedQueue, createSharedRuns } from "@/core/async/serial";
import { tolerate } from "@/core/debugLog";
import { dbService } from "@/db";
import type { MessageStretch } from "@/db/messages/pages";
import { hasTrait } from "@/wire/messageTypes";
import { loadBubblesFor } from "./bubbleLoaders";
import { keepIfSame } from "./keepIfSame";
import { KEPT_WHEN_PAGING, type MessageWindow, PAGE_SIZE, reconcile } from "./messageWindow";
import type { ChatStore } from "./types";

type Stretch = Pick<MessageWindow, "messages" | "hasOlder" | "hasNewer">;

const FEW_ARRIVALS = 10;

/**
 * The first page of these messages. It never parts two messages of one time, since pages are cut by
 * time.
 */
function pageOf(messages: Stretch["messages"]) {
  const edge = messages[PAGE_SIZE - 1]?.time;
  return messages.filter(({ time }, index) => index < PAGE_SIZE || time === edge);
}

/** Moves and renews the held messages, one step at a time: no late read undoes a newer one. */
export function createHistory(store: ChatStore) {
  const { chatId, me } = store.get();
  const inTurn = createKeyedQueue();
  const onePage = createSharedRuns<void>();
  const waiting = new Map<string, Promise<void>>();

  async function read(stretch: MessageStretch) {
    const messages = await dbService.getMessageStretch(chatId, stretch, me);
    await loadBubblesFor(messages);
    return messages;
  }

  /** Callers that ask while the same step still waits for its turn share it. */
  function step(name: string, run: () => Promise<void>): Promise<void> {
    const shared = waiting.get(name);
    if (shared) return shared;
    const reading = inTurn(chatId, async () => {
      // Even an idle queue must not start before the step is listed.
      await Promise.resolve();
      waiting.delete(name);
      await run();
    });
    const started = tolerate("Reading a chat's messages", reading);
    waiting.set(name, started);
    return started;
  }

  function hold({ messages, hasOlder, hasNewer }: Stretch): void {
    store.set({ messages: reconcile(store.get().messages, messages), hasOlder, hasNewer });
  }

  /** Up to a page before `time`; without it, the newest page. */
  async function readBefore(time?: string) {
    const found = await read({ until: time, limit: PAGE_SIZE + 2 });
    const older = found.filter((message) => message.time !== time);
    const page = pageOf(older);
    return { page, hasOlder: older.length > page.length };
  }

  /** Up to a page after `time`; without it, the oldest page. */
  async function readAfter(time?: string) {
    const found = await read({ from: time, limit: PAGE_SIZE + 2, keep: "oldest" });
    const newer = found.filter((message) => message.time !== time);
    const page = pageOf(newer.toReversed()).reverse();
    return { page, hasNewer: newer.length > page.length };
  }

  async function readNewestPage(): Promise<Stretch> {
    const { page, hasOlder } = await readBefore();
    return { messages: page, hasOlder, hasNewer: false };
  }

  /** An end of the chat stays open, so that what has come since, however late, is in. */
  async function readHeld(): Promise<Stretch> {
    const { messages: held, hasOlder, hasNewer } = store.get();
    const messages = await read({
      from: hasOlder ? held.at(-1)?.time : undefined,
      until: hasNewer ? held[0]?.time : undefined,
    });
    return messages.length > 0 ? { messages, hasOlder, hasNewer } : readNewestPage();
  }

  /**
   * What has just come shows after one short read, however much is held. More than a few wait for the whole read: they
   * would come first, and the newest behind them.
   */
  async function addArrivals(): Promise<void> {
    const { messages: held, hasNewer } = store.get();
    if (hasNewer || !held[0]) return;
    const { time } = held[0];
    const found = await read({ from: time, limit: FEW_ARRIVALS, keep: "oldest" });
    if (found.length === FEW_ARRIVALS) return;
    // A message that was sent again has a new time, and is held already: `renew` moves it.
    const heldIds = new Set(held.map(({ id }) => id));
    const arrived = found.filter((message) => message.time !== time && !heldIds.has(message.id));
    const [newest] = arrived;
    if (newest) store.set({ newest, messages: [...arrived, ...held] });
  }

  async function renew(): Promise<void> {
    const stored = store.get().shownAhead.filter(({ isStored }) => isStored);
    await addArrivals();
    const [stretch, elsewhere, logs] = await Promise.all([
      readHeld(),
      store.get().hasNewer ? read({ limit: 1 }) : [],
      dbService.getLogSummary(chatId, me),
    ]);
    const [newest = null] = stretch.hasNewer ? elsewhere : stretch.messages;
    const held = store.get();
    store.set({
      newest: keepIfSame(held.newest, newest),
      lastLogCreated: logs.created || held.lastLogCreated,
      previousLogCreated: logs.previousCreated || held.previousLogCreated,
    });
    hold(stretch);
    if (stored.length === 0) return;
    store.set({ shownAhead: store.get().shownAhead.filter((one) => !stored.includes(one)) });
  }

  async function addOlder(reading?: string): Promise<void> {
    const { messages, hasOlder } = store.get();
    if (!hasOlder) return;
    const { page, ...end } = await readBefore(messages.at(-1)?.time);
    const held = store.get().messages;
    const place = held.findIndex(({ created }) => created === reading);
    const first = Math.max(0, Math.min(held.length - KEPT_WHEN_PAGING, place - PAGE_SIZE));
    const hasNewer = store.get().hasNewer || first > 0;
    store.set({ ...end, hasNewer, messages: [...held.slice(first), ...page] });
  }

  async function addNewer(): Promise<void> {
    const { messages, hasNewer } = store.get();
    if (!hasNewer || !messages[0]) return;
    const { page, ...end } = await readAfter(messages[0].time);
    store.set({ ...end, messages: [...page, ...store.get().messages] });
  }

  function dropOlder(created: string): void {
    const { messages } = store.get();
    const index = messages.findIndex((message) => message.created === created);
    if (index < 0 || messages.length - index <= KEPT_WHEN_PAGING) return;
    store.set({ messages: messages.slice(0, index + PAGE_SIZE), hasOlder: true });
  }

  const holds = (created: string) => store.get().messages.some((held) => held.created === created);

  async function moveTo(created: string): Promise<void> {
    if (holds(created)) return;
    const target = await dbService.getMessagebyCreated({ conversationId: chatId, created }, me);
    if (!target) return;
    const { time } = target;
    const [after, shown, before] = await Promise.all([
      readAfter(time),
      read({ from: time, until: time }),
      readBefore(time),
    ]);
    if (!shown.some((message) => message.created === created)) return;
    const messages = [...after.page, ...shown, ...before.page];
    hold({ messages, hasOlder: before.hasOlder, hasNewer: after.hasNewer });
  }

  return {
    renew: () => step("renew", renew),
    loadOlder: (reading?: string) => onePage("older", () => step("older", () => addOlder(reading))),
    loadNewer: () => onePage("newer", () => step("newer", addNewer)),
    forgetBefore: (created: string) => step("forget", async () => dropOlder(created)),
    async jumpTo(created: string): Promise<boolean> {
      await step(`to ${created}`, () => moveTo(created));
      if (holds(created)) store.set({ scrollRequest: { created } });
      return holds(created);
    },
    jumpToOldest: () =>
      step("oldest", async () => {
        if (store.get().hasOlder) {
          const { page, hasNewer } = await readAfter();
          hold({ messages: page, hasOlder: false, hasNewer });
        }
        const oldest = store.get().messages.findLast(({ type }) => hasTrait(type, "shown"));
        if (oldest) store.set({ scrollRequest: { created: oldest.created } });
      }),
    jumpToNewest: () =>
      step("newest", async () => {
        if (store.get().hasNewer) hold(await readNewestPage());
        store.set({ scrollRequest: {} });
      }),
  };
}

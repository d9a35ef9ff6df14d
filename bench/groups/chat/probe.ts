import { createChatID } from "@/wire/chatId";

const FIRST_FRIEND = 200_000_000;
const MINUTE = 60_000;
const MESSAGES_IN_A_SMALL_CHAT = 60;
const SCREENFUL = 30;
const PIXELS_PER_STEP = 100;
const SCREEN_FRAME_MS = 1000 / 60;
const WORDS =
  "Are we still on for tomorrow? I can be there a little after seven, unless the train is late again. Bring the keys to the studio, and the drawings if they are dry.";
const FRONT = ':is([data-route="chat"], [data-route="groupChat"])[data-position="front"]';

/** The app's modules read the device as they load, so not before the app has started. */
async function app() {
  const { currentUserNumber } = await import("@/core/account");
  return {
    me: currentUserNumber(),
    ...(await import("@/db")),
    ...(await import("@/db/engine/connection")),
    ...(await import("@/core/navigation")),
    ...(await import("@/transport")),
    ...(await import("@/services/chat/opening")),
    ...(await import("@/services/contacts/saveContact")),
  };
}

const nextFrame = () => new Promise<number>(requestAnimationFrame);
/** Comparable between two pages of one machine. */
const now = () => performance.timeOrigin + performance.now();
const rows = () => [...document.querySelectorAll<HTMLElement>(`${FRONT} [data-created]`)];

function find(selector: string): HTMLElement {
  const element = document.querySelector<HTMLElement>(selector);
  if (!element) throw new Error(`Nothing matches ${selector}`);
  return element;
}

function isInView(row: Element | undefined): boolean {
  if (!row?.checkVisibility({ visibilityProperty: true, opacityProperty: true })) return false;
  const { top, bottom } = row.getBoundingClientRect();
  return top >= 0 && bottom <= innerHeight;
}

/** The same as `find(isInView)`, for rows in their order. It runs in every frame that is timed. */
function firstInView(mounted: readonly HTMLElement[]): HTMLElement | undefined {
  let [start, end] = [0, mounted.length];
  while (start < end) {
    const middle = (start + end) >> 1;
    if ((mounted[middle]?.getBoundingClientRect().top ?? 0) < 0) start = middle + 1;
    else end = middle;
  }
  return mounted.slice(start).find(isInView);
}

/** A task that is posted from a frame's callback runs once that frame has been painted. */
async function nextPaint(): Promise<void> {
  await nextFrame();
  await scheduler.postTask(() => {}, { priority: "user-blocking" });
}

async function untilPainted(isSo: () => boolean): Promise<void> {
  await nextPaint();
  await until(isSo, nextPaint);
}

async function until(isSo: () => boolean, wait: () => Promise<unknown> = nextFrame) {
  const deadline = now() + MINUTE / 2;
  while (!isSo()) {
    if (now() > deadline) throw new Error(`It never came to ${isSo}`);
    await wait();
  }
}

export async function addContact(userNumber: string, name: string): Promise<void> {
  const { status, data } = await (await app()).saveContact(userNumber, name);
  if (status !== "OK") throw new Error(data);
}

/** Two of five messages are one's own, and the others take turns with the rest. */
export async function fillChat(
  chatId: string,
  others: readonly string[],
  { count, until }: { count: number; until: number },
): Promise<void> {
  const { me, dbService, getDB } = await app();
  await (await getDB()).execute({
    sql: `WITH RECURSIVE counter(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM counter LIMIT ${count}),
      seed AS (SELECT n, n % 5 < 2 AS mine, ${until} - (${count} - n) * ${7 * MINUTE} AS moment FROM counter)
      INSERT INTO messages (isMessageFor, conversationId, created, time, type, messageType, content,
        user, isMine, isMsgSent, lastDelivered, renderTime, isMessageDelivered)
      SELECT ?, ?, moment, moment, 'text', 'normal', substr(?, 1, 8 + n * n % 150),
        iif(mine, ?, ? ->> (n % ${others.length})), mine, mine, iif(mine, moment, NULL), 1, 1 FROM seed`,
    params: [me, chatId, WORDS, me, JSON.stringify(others)],
  });
  await dbService.setLastMessageOnMessageDelete(chatId);
}

async function fillPair(partner: string, count: number, until: number): Promise<void> {
  const { me, dbService } = await app();
  const chatId = createChatID(me, partner);
  await dbService.addConversation({ chatId, chatContainIDs: [me, partner], updated: until });
  await fillChat(chatId, [partner], { count, until });
}

/** The chat with `partner` is the long one, and stands first. Resolves with its newest `created`. */
export async function seed(partner: string, size: { chats: number; messages: number }) {
  const { dbService } = await app();
  const start = Date.now() - MINUTE;
  for (let index = 1; index < size.chats; index++) {
    const userNumber = String(FIRST_FRIEND + index);
    const friend = { userNumber, userName: `Friend ${index}`, secretKey: "ab".repeat(32) };
    await dbService.addFriend({ ...friend, isInMyContacts: true, imHisFriend: true }, true);
    await fillPair(userNumber, MESSAGES_IN_A_SMALL_CHAT, start - index * MINUTE);
  }
  await fillPair(partner, size.messages, start);
  return String(start);
}

/**
 * From the tap on its row until a frame has shown the newest message. It asks the app nothing:
 * that would load code and warm the database ahead of the tap.
 */
export async function timeOpening(chatId: string, newest: string): Promise<number> {
  const started = now();
  find(`[data-testid="chatRow_${chatId}"]`).click();
  await untilPainted(() => isInView(rows().find((row) => row.dataset.created === newest)));
  return now() - started;
}

/** The engine reads a screenful of the chat, and the page draws it as plain text. */
export async function timeBareOpening(chatId: string): Promise<number> {
  const { me, getDB } = await app();
  const connection = await getDB();
  const started = now();
  const { rows } = await connection.execute<{ content: string }>({
    sql: `SELECT * FROM messages WHERE isMessageFor = ? AND conversationId = ?
      ORDER BY time DESC LIMIT ${SCREENFUL}`,
    params: [me, chatId],
  });
  const page = document.createElement("pre");
  page.textContent = rows.map(({ content }) => content).join("\n");
  document.body.append(page);
  await nextPaint();
  const ms = now() - started;
  page.remove();
  return ms;
}

export async function openChatWith(userNumber: string): Promise<void> {
  const { me, openChat } = await app();
  await openChat(createChatID(me, userNumber), { userNumber });
  await until(() => document.querySelector(`${FRONT} [role=log]`) !== null);
}

async function closeChat(): Promise<void> {
  (await app()).navigationEmit({ type: "poptotop" });
  await until(() => document.querySelector('[data-route="chat"]') === null);
}

export async function visit(index: number): Promise<void> {
  await openChatWith(String(FIRST_FRIEND + index));
  await until(() => isInView(rows().at(-1)));
  await closeChat();
}

/** Resolves with the moment of the press. */
export function pressSend(): number {
  const pressed = now();
  find(`${FRONT} button[aria-label="Send"]`).click();
  return pressed;
}

/** Resolves with the moment at which a frame has been painted with the text in view. */
export async function awaitText(text: string): Promise<number> {
  const row = await new Promise<HTMLElement>((resolve) => {
    const observer = new MutationObserver(() => {
      const newest = rows().at(-1);
      if (!newest?.textContent.includes(text)) return;
      observer.disconnect();
      resolve(newest);
    });
    observer.observe(find(FRONT), { childList: true, subtree: true });
  });
  await untilPainted(() => isInView(row));
  return now();
}

export async function timeRoundTrip(userId: string): Promise<number> {
  const { socketService } = await app();
  const started = now();
  await socketService.askServer("checkUserStatus", { userId });
  return now() - started;
}

/** The list's corrections of its own position, which must cancel out on the screen. */
function countCorrections(list: Element): () => number {
  let corrected = 0;
  for (const method of ["scrollBy", "scrollTo"] as const) {
    const scroll = list[method].bind(list);
    const counted = (options: ScrollToOptions) => {
      const before = list.scrollTop;
      scroll(options);
      corrected += list.scrollTop - before;
    };
    Object.assign(list, { [method]: counted });
  }
  return () => corrected;
}

const scrolling = {
  passed: new Set<unknown>(),
  frames: [] as number[],
  jumps: 0,
  mostRows: 0,
  /** Frames of the screen, which scrolls on by itself while the main thread is late. */
  shown: 0,
  blank: 0,
};
let isWatching = false;

/** A frame of the main thread. What it draws is on the screen from `painted` on. */
interface Drawn {
  time: number;
  position: number;
  /** The position up to which there are rows: scrolled further up, the list shows free space above them. */
  reach: number;
  painted: number;
}

function noteDrawn(time: number, position: number, reach: number): Drawn {
  const drawn = { time, position, reach, painted: Number.POSITIVE_INFINITY };
  const note = () => {
    drawn.painted = performance.now();
  };
  void scheduler.postTask(note, { priority: "user-blocking" });
  return drawn;
}

/** Until the main thread's next frame, the screen shows what `before` drew, and then `drawn`. */
function countShown(before: Drawn, drawn: Drawn, nextTime: number, nextPosition: number): void {
  const count = Math.max(1, Math.round((nextTime - drawn.time) / SCREEN_FRAME_MS));
  for (let frame = 0; frame < count; frame++) {
    const position = drawn.position + ((nextPosition - drawn.position) * frame) / count;
    const isPainted = drawn.time + frame * SCREEN_FRAME_MS >= drawn.painted;
    scrolling.shown++;
    if (position < (isPainted ? drawn : before).reach - 1) scrolling.blank++;
  }
}

/**
 * Notes every frame of a scroll towards older messages. Frames in which the list rests between two
 * gestures don't count, unless they are slow. A jump is a frame in which a message in view moved
 * otherwise than the finger took it.
 */
async function watch(slowMs: number): Promise<void> {
  const list = find(`${FRONT} [role=log]`);
  const corrections = countCorrections(list);
  const position = () => list.scrollTop - corrections();
  const edge = list.getBoundingClientRect().top;
  let last = await nextFrame();
  let before: Drawn | undefined;
  while (isWatching) {
    const mounted = rows();
    for (const row of mounted) scrolling.passed.add(row.dataset.created);
    scrolling.mostRows = Math.max(scrolling.mostRows, mounted.length);
    const anchor = firstInView(mounted);
    const [top, from] = [anchor?.getBoundingClientRect().top ?? 0, position()];
    const free = (mounted[0]?.getBoundingClientRect().top ?? edge) - edge;
    const drawn = noteDrawn(last, from, from + free);

    const time = await nextFrame();
    const to = position();
    const pulled = from - to;
    if (pulled !== 0 || time - last > slowMs) scrolling.frames.push(time - last);
    countShown(before ?? drawn, drawn, time, to);
    [last, before] = [time, drawn];
    const moved = anchor?.isConnected ? anchor.getBoundingClientRect().top - top : pulled;
    if (pulled < -2 || Math.abs(moved - pulled) > 2) scrolling.jumps++;
  }
}

export function watchScrolling(slowMs: number): void {
  isWatching = true;
  void watch(slowMs);
}

export const countPassed = () => scrolling.passed.size;

export function endWatching() {
  isWatching = false;
  const { passed: _, ...seen } = scrolling;
  return { ...seen, anchor: rows().find(isInView)?.dataset.created };
}

/** Scrolls back in even steps, one for each frame however long that takes. */
export async function creepBack(messages: number) {
  const list = find(`${FRONT} [role=log]`);
  watchScrolling(Number.POSITIVE_INFINITY);
  for (let steps = 0; countPassed() < messages; steps++) {
    if (steps > messages * 5) throw new Error("The list stopped scrolling");
    await nextPaint();
    list.scrollTop -= PIXELS_PER_STEP;
  }
  for (let frame = 0; frame < 3; frame++) await nextPaint();
  return endWatching();
}

/*
 * Runs in a page and times the app's database layer against plain SQL on the same engine. The
 * database loads once, as this module is evaluated, and the exported functions await that one
 * promise. `seed` has to run first, because the reads fail on less than a full page. The reads
 * reopen the file before each side, while `store` keeps one connection and leaves its rows in the
 * largest chat.
 */
import { installDevice, type SqlStatement } from "@/device";
import { openBrowserDevice } from "@/device/browser";
import { createChatID } from "@/wire/chatId";
import { withoutChangeLog } from "../../bareEngine";

/**
 * Both are milliseconds: `ms` by way of the app's code, `bare` with a plain statement.
 */
export interface Timing {
  ms: number;
  bare: number;
}

const ME = "100000000";
const FIRST_FRIEND = 200_000_000;
/**
 * `seedMessages` spells out this id in SQL, so its pattern has to match what `createChatID`
 * returns, or the reads would look in a chat without messages.
 */
const LARGEST_CHAT = createChatID(ME, String(FIRST_FRIEND));
const START = 1_600_000_000_000;
const MINUTE = 60_000;
const PAGE_SIZE = 50;
const SEED_BATCH = 10_000;
const STORE_BATCH = 250;
const TEXT = "Are we still on for tomorrow? I can be there a little after seven.";

/**
 * The imports wait until the device is installed, since the app's modules read it as they load.
 */
async function loadDatabase() {
  installDevice(await openBrowserDevice());
  const { globalState } = await import("@/core/globalState");
  globalState.currentUser = ME;
  return { ...(await import("@/db")), ...(await import("@/db/engine/connection")) };
}

const database = loadDatabase();

/** Every fourth message belongs to the largest chat, so its rows lie all over the file. */
function seedMessages(from: number, chats: number): SqlStatement {
  // With `from` at 10,000 the counter gives n from 10,000 to 19,999, so batches don't overlap. For
  // 500 chats, n = 8 goes to friend 200000000, the largest chat, and n = 5 to 200000000 + 1 + 5 %
  // 499 = 200000006. The added 1 keeps other messages out of the largest chat. There must be at
  // least two chats, as a remainder by zero is NULL.
  return {
    sql: `WITH RECURSIVE counter(n) AS (SELECT ? UNION ALL SELECT n + 1 FROM counter LIMIT ?),
      seed AS (SELECT n, ${FIRST_FRIEND} + iif(n % 4 = 0, 0, 1 + n % ?) AS friend, n % 3 = 0 AS mine,
        ${START} + n * ${MINUTE} AS moment, iif(n % 97 = 0, 'acceptedCall', 'text') AS kind FROM counter)
      INSERT INTO messages (isMessageFor, conversationId, created, time, type, messageType, content,
        user, isMine, isMsgSent, lastDelivered, isLastMessageDelivered, renderTime, isMessageDelivered)
      SELECT '${ME}', 'chat_room_${ME}_' || friend, moment, moment, kind, 'normal', ?,
        iif(mine, '${ME}', friend), mine, mine, iif(mine, moment, NULL), 0, 1, 1 FROM seed`,
    params: [from, SEED_BATCH, chats - 1, TEXT],
  };
}

export async function seed({
  chats,
  messages,
}: {
  chats: number;
  messages: number;
}): Promise<void> {
  const { dbService, getDB } = await database;
  for (let index = 0; index < chats; index++) {
    const members = [ME, String(FIRST_FRIEND + index)] as const;
    const chatId = createChatID(...members);
    await dbService.addConversation({ chatId, chatContainIDs: members, updated: START + index });
  }
  const connection = await getDB();
  // Writes whole batches: 200,000 messages take 20 statements, and 12,000 would become 20,000.
  for (let from = 0; from < messages; from += SEED_BATCH) {
    await connection.execute(seedMessages(from, chats));
  }
}

async function time(work: () => Promise<unknown>): Promise<number> {
  const started = performance.now();
  await work();
  return performance.now() - started;
}

/** Each side reads from a freshly opened file, with nothing in any cache of the app or the engine. */
async function compareRead(read: () => Promise<unknown[]>, bare: SqlStatement): Promise<Timing> {
  const { dbService, getDB, closeDB } = await database;
  const reopen = async () => {
    await closeDB();
    dbService.clearVariables();
    return getDB();
  };
  // The file is open again before the clock starts, so neither time includes the opening.
  await reopen();
  const ms = await time(async () => {
    // A read that found too little would look fast, so it ends the run instead of counting.
    if ((await read()).length < PAGE_SIZE) throw new Error("The read came back short");
  });
  const connection = await reopen();
  return { ms, bare: await time(() => connection.execute(bare)) };
}

function barePage(until: string): SqlStatement {
  return {
    sql: `SELECT * FROM messages WHERE isMessageFor = ? AND conversationId = ? AND time <= ?
      ORDER BY time DESC LIMIT ?`,
    params: [ME, LARGEST_CHAT, until, PAGE_SIZE],
  };
}

export async function list(): Promise<Timing> {
  const { dbService } = await database;
  return compareRead(() => dbService.getConversations(), {
    sql: "SELECT * FROM conversations WHERE isChatFor = ? ORDER BY updated DESC",
    params: [ME],
  });
}

export async function open(): Promise<Timing> {
  const { dbService } = await database;
  const firstPage = async () => (await dbService.getConversationsFirstChunk(LARGEST_CHAT)).data;
  return compareRead(firstPage, barePage(String(Date.now())));
}

/** What a chat reads as somebody scrolls back through it. */
export async function page(): Promise<Timing> {
  const { dbService } = await database;
  // Equals the moment of seeded message 20,000. The bare page takes that one and every fourth
  // before it, down to 19,804, and has to pass over all newer ones.
  const until = String(START + 20_000 * MINUTE);
  const olderPage = () => dbService.getMessageStretch(LARGEST_CHAT, { until, limit: PAGE_SIZE });
  return compareRead(olderPage, barePage(until));
}

/** The two sides take turns, so that a busy machine slows both alike. */
export async function store(count: number): Promise<Timing> {
  const { dbService, getDB } = await database;
  const connection = await getDB();
  const user = String(FIRST_FRIEND);
  // The order of these fields matters: the bare insert spreads their values into the columns from
  // `conversationId` to `content`.
  const message = {
    conversationId: LARGEST_CHAT,
    user,
    type: "text",
    messageType: "normal",
    content: TEXT,
  };
  const sql = `INSERT INTO messages (isMessageFor, conversationId, user, type, messageType, content,
    created, time, isMine, renderTime) VALUES (?, ?, ?, ?, ?, ?, ?, ?, 0, 0)`;

  // Both sides draw from this clock, so no two messages stored here share a `created`.
  let clock = Date.now();
  const batch = (storeOne: (created: string) => Promise<unknown>) =>
    time(async () => {
      for (let index = 0; index < STORE_BATCH; index++) await storeOne(String(clock++));
    });

  const total = { ms: 0, bare: 0 };
  // A count of 5000 makes 20 turns of 250 messages a side. The result is the sum over all turns,
  // not the time of one message.
  for (let stored = 0; stored < count; stored += STORE_BATCH) {
    total.ms += await batch((created) =>
      dbService.addMessage({ ...message, created, time: created }),
    );
    total.bare += await withoutChangeLog(connection, () =>
      batch((created) =>
        connection.execute({ sql, params: [ME, ...Object.values(message), created, created] }),
      ),
    );
  }
  return total;
}

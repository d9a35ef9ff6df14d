/*
 * Checks which parts of a chat are announced after a write, and how listeners fare under a flood
 * of writes. Each case starts from one stored chat with a friend and one received message. The
 * table's cases run their change between two waits for a marker chat, so whatever is heard in
 * between belongs to that change. The last two tests look at when the change log is begun and at
 * how reads are spaced.
 */
import { FRIEND, ME, OTHER, restartDatabase, withFreshDatabase } from "@testing/database";
import { at, CHAT, listReaction, own, received, store } from "@testing/messages";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { delay } from "@/core/async/deadline";
import { type ChatPart, onChatChange } from "@/core/chats/chatChanges";
import { globalState } from "@/core/globalState";
import { dbService } from "@/db";
import { notingChatsOnce } from "../schema/changeLog";
import { getDB } from "./connection";
import { readCount, writeAll } from "./execute";

withFreshDatabase();

const PARTS = ["messages", "details", "partner", "preview"] as const;

/** Announcements keep their order, so all that came before this one has been heard. */
async function allAnnounced(): Promise<void> {
  await new Promise<void>((resolve) => {
    // The listener is in place before the marker is noted, or its announcement could pass unheard
    // and the promise would never settle.
    onTestFinished(onChatChange("last", resolve));
    dbService.noteChatChange({ account: ME, chatId: "last", part: "preview" });
  });
}

async function partsAnnouncedBy(change: () => Promise<unknown>): Promise<ChatPart[]> {
  // Without this wait, news of the rows stored in beforeEach could reach the new listeners and be
  // counted as the change's own.
  await allAnnounced();
  const heard = new Set<ChatPart>();
  for (const part of PARTS) {
    onTestFinished(onChatChange(CHAT, () => heard.add(part), { parts: [part] }));
  }
  await change();
  await allAnnounced();
  // Filtering PARTS gives a fixed order, whatever order the parts were heard in, so the table's
  // arrays must follow it too.
  return PARTS.filter((part) => heard.has(part));
}

beforeEach(async () => {
  await dbService.addConversation({ chatId: CHAT, chatContainIDs: [ME, FRIEND] });
  await dbService.addFriend({ userNumber: FRIEND, secretKey: "00" }, true);
  await store(received(1));
});

const erase = { sql: "DELETE FROM messages" };

async function storeAtOnce(): Promise<void> {
  const sql = `INSERT INTO messages (isMessageFor, conversationId, created) VALUES (?, ?, 'old')`;
  const db = await getDB();
  await db.transaction(notingChatsOnce(ME, [{ sql, params: [ME, CHAT] }]));
}

async function whileConcealing(): Promise<void> {
  globalState.reversPinEnabled = true;
  await store(received(2));
  // An empty log means the note of this message has been taken while the flag is still on;
  // resetting the flag sooner could let the message be announced.
  await expect.poll(() => readCount("SELECT count(*) FROM changeLog")).toBe(0);
  await delay(0);
  globalState.reversPinEnabled = false;
}

test.each<[string, () => Promise<unknown>, ChatPart[]]>([
  ["a new message", () => store(own(2)), ["messages", "details", "preview"]],
  ["a read mark", () => dbService.updateConversationCountToZero(CHAT), ["messages"]],
  ["a reaction", () => listReaction(at(1), "like"), ["messages"]],
  ["a statement that names no chat", () => writeAll([erase]), ["messages"]],
  [
    "a write after a reopening",
    () => restartDatabase().then(() => writeAll([erase])),
    ["messages"],
  ],
  ["a history that is stored at once", storeAtOnce, ["messages"]],
  [
    "a new message after that",
    () => storeAtOnce().then(() => store(own(2))),
    ["messages", "details", "preview"],
  ],
  ["a timer", () => dbService.updateConversationBubbleSetting(CHAT, 5), ["details"]],
  ["a new name", () => dbService.updateFriend({ userNumber: FRIEND, userName: "B" }), ["partner"]],
  ["a message that is stored already", () => store(received(1)), []],
  ["a timer that was set already", () => dbService.updateConversationBubbleSetting(CHAT, 0), []],
  ["a measured bubble", () => dbService.updateMessageHeight(received(1), 40), []],
  ["a failed commit", () => writeAll([erase, { sql: "nonsense" }]).catch(() => {}), []],
  ["another account's message", () => dbService.addMessage(received(2), { account: OTHER }), []],
  ["a message under the decoy PIN", whileConcealing, []],
])("what is announced of %s", async (_name, change, parts) => {
  expect(await partsAnnouncedBy(change)).toEqual(parts);
});

test("whoever has typed his PIN doesn't wait until news of chats can be told", async () => {
  await restartDatabase();
  await dbService.addWrongAttempt(ME, 1, "pin");
  await dbService.deleteLockedAccount(ME);
  // A restart gives a new connection, and neither write may begin its log, so the temporary schema
  // must still be empty.
  expect(await readCount("SELECT count(*) FROM temp.sqlite_master")).toBe(0);
});

test("a flood is read a few times, one read after another, and the last read sees all of it", async () => {
  const seen: number[] = [];
  let running = 0;
  const stop = onChatChange(CHAT, async () => {
    // The old value counts the reads already under way: 0 when this one runs alone, otherwise the
    // read is recorded as -1.
    const others = running++;
    const total = await dbService.getTotalMessages(ME);
    await delay(120);
    running--;
    seen.push(others > 0 ? -1 : total);
  });
  onTestFinished(stop);
  const started = performance.now();
  for (let next = 2; next <= 200; next++) {
    await store(received(next));
    await delay(0);
  }
  // Message 1 comes from beforeEach and the loop adds 2 to 200, which makes 200.
  await expect.poll(() => seen.at(-1)).toBe(200);
  expect(seen).not.toContain(-1);
  // Reads that follow one another take about 120 ms or more each, so 1200 ms hold at most ten,
  // while the limit allows twelve.
  expect(seen.length).toBeLessThanOrEqual((performance.now() - started) / 100);
});

/*
 * Guards the speed of the message queries by asking SQLite for its query plans instead of
 * measuring time. `planOf` runs an operation against the test database, records the statements it
 * sends and returns the plan steps of each. The table test keeps the steps on messages and fails
 * on those that `readsEveryRow` rejects. That rule lets covering walks and indexes outside
 * `FULL_INDEX` pass and sees no other table, so the tests after it pin an expected index or a
 * complete plan.
 */
import { ME, withFreshDatabase } from "@testing/database";
import { at, CHAT, GROUP, own, received, store } from "@testing/messages";
import { expect, test, vi } from "vitest";
import { dbService } from "@/db";
import { getFirstConversations } from "../conversations/chatList";
import { getDB } from "../engine/connection";

withFreshDatabase();

/** The steps that the engine plans for the statements of `operation`. */
async function planOf(operation: () => Promise<unknown>): Promise<string[]> {
  const connection = await getDB();
  // Both spies call through, so the operation really runs and reaches statements that depend on
  // what earlier ones returned. They see its SQL only if it uses this same connection object.
  const single = vi.spyOn(connection, "execute");
  const several = vi.spyOn(connection, "transaction");
  await operation();
  // `execute` gets one statement a call, `transaction` a list as its first argument. Those of
  // transactions come last here, whatever order they ran in.
  const statements = [...single.mock.calls.flat(), ...several.mock.calls.flatMap(([all]) => all)];
  vi.restoreAllMocks();

  const steps: string[] = [];
  for (const { sql, params } of statements) {
    // EXPLAIN QUERY PLAN reports the steps without running the statement, so an UPDATE or DELETE
    // isn't carried out a second time.
    const plan = await connection.execute({ sql: `EXPLAIN QUERY PLAN ${sql}`, params });
    steps.push(...plan.rows.map(({ detail }) => String(detail)));
  }
  return steps;
}

/**
 * The word boundary keeps out tables that merely begin alike, such as mediaUpdates after the `m`.
 */
const isOnMessages = (step: string) => /^(SCAN|SEARCH) (messages|m)\b/.test(step);

const FULL_INDEX = /messages_by(Key|Time|Type)/;
const ONLY_ACCOUNT = "(isMessageFor=?)";
const ONLY_CHAT = "(isMessageFor=? AND conversationId=?)";

/** What gets slow over the years. A chat may be walked, but only within an index that covers it. */
function readsEveryRow(step: string): boolean {
  // Outside those three indexes, naming any index or the primary key is enough: "SCAN messages" is
  // rejected, "SEARCH messages USING INTEGER PRIMARY KEY (rowid=?)" isn't.
  if (!FULL_INDEX.test(step)) return !/INDEX|PRIMARY KEY/.test(step);
  if (step.startsWith("SCAN") || step.endsWith(ONLY_ACCOUNT)) return true;
  // Ending so means that nothing narrows the search within the chat. With a further "AND
  // created<?" inside the brackets the step ends differently and passes.
  return step.endsWith(ONLY_CHAT) && !step.includes("COVERING");
}

const ids = [at(1), at(2)];

test.each<[string, () => Promise<unknown>]>([
  ["storing a second copy", () => dbService.addMessage(received(2))],
  ["writing back", () => dbService.updateMessagebyId(own(1))],
  ["a lookup", () => dbService.getMessagebyCreated({ conversationId: CHAT, created: at(1) })],
  ["the first page", () => dbService.getConversationsFirstChunk(CHAT)],
  ["a reload", () => dbService.getUpdatedMessagesTillLastId(CHAT, 1)],
  ["an older page", () => dbService.loadMoreMessages(CHAT, 2, 20)],
  ["the place of a quote", () => dbService.getRepliedMessageIndex(CHAT, at(1))],
  ["a search within a chat", () => dbService.findMatches(CHAT, "cake")],
  ["the limit for strangers", () => dbService.getMessagesDataForUnknownQuon(CHAT)],
  ["the resend queue", () => dbService.getPendingMessages()],
  [
    "what a server that was put back lacks",
    () => dbService.queueUnconfirmed({ since: 1, until: 2 }, [GROUP], ME),
  ],
  ["who has left groups", () => dbService.getDepartures({ since: 1, until: 2 }, ME)],
  ["an acknowledgement", () => dbService.updateOnlyOneMessageByCreated(own(1))],
  ["a delivery report", () => dbService.updateMessageLastDelivered({ ...own(3), content: at(1) })],
  [
    "a not-delivered report",
    () => dbService.updateMessageNotDelivered({ ...own(3), content: ids }),
  ],
  ["a seen report", () => dbService.updateBubbleMessageSeen(own(1), at(3))],
  ["a read mark", () => dbService.updateSeenUnreadTillMessageId(received(2))],
  ["opening a chat", () => dbService.updateConversationCountToZero(CHAT)],
  ["what is new in a chat", () => dbService.getNews(CHAT)],
  ["the unread badge", () => dbService.getTotalConversationsCount()],
  ["the unread filter", () => dbService.getAllUnreadConversations()],
  ["the correction of the clock", () => dbService.mendStampsAhead(ME)],
  ["the sweep of timers", () => dbService.getExpiredGroupBubbleMessages()],
  ["the reset at start", () => dbService.resetMediaDownloadingStatus()],
  ["the reset at connect", () => dbService.getNotDownloadedMediaMessages()],
  [
    "what downloads by itself",
    () => dbService.getNotDownloadedMediaMessagesForSpecialNumbers(["1"]),
  ],
  ["the call list", () => dbService.getAllCallLogs()],
  ["deleting for me", () => dbService.getAnddeleteMessagesByArrayIds(CHAT, ids)],
  ["deleting for everyone", () => dbService.getAnddeleteMessagesByArrayIdsForEveryOne(CHAT, ids)],
])("%s reads only the rows it needs", async (_name, operation) => {
  // Some paths go on only if they find a row: `mergeRedelivery` returns before its UPDATE when
  // nothing is stored under the key.
  await store(own(1), received(2));
  const steps = (await planOf(operation)).filter(isOnMessages);
  // An operation that sent nothing on messages would otherwise pass the next check with an empty
  // list.
  expect(steps).not.toEqual([]);
  expect(steps.filter(readsEveryRow)).toEqual([]);
});

test("what still waits for a stranger is counted without a walk through the chat", async () => {
  const steps = await planOf(() => dbService.getMessagesDataForUnknownQuon(CHAT));
  expect(steps).toContainEqual(expect.stringContaining("messages_unsent"));
});

test("the files of an erased chat are deleted in lots, none of which sorts all the others", async () => {
  const steps = await planOf(() => dbService.deleteNotedFiles());
  // Exactly one step may come back. A sort would add its own, "USE TEMP B-TREE FOR ORDER BY".
  expect(steps).toEqual([expect.stringMatching("SEARCH mediaUpdates USING INTEGER PRIMARY KEY")]);
});

test("the correction of the clock reads none of the years' markers of erased messages", async () => {
  const steps = await planOf(() => dbService.mendStampsAhead(ME));
  // `isOnMessages` drops steps on erasedMessages, so the table test can't notice the loss of this
  // index.
  expect(steps).toContainEqual(expect.stringContaining("erasedMessages_choices"));
});

test("the top of the chat list is read without a walk through all chats", async () => {
  const steps = await planOf(() => getFirstConversations());
  expect(steps).toEqual([
    expect.stringMatching("SEARCH conversations USING INDEX conversations_byOrder"),
    expect.stringMatching("SCAN wanted"),
    expect.stringMatching("SEARCH m USING INDEX messages_byKey .*created=.*<expr>="),
  ]);
});

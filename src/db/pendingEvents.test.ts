/*
 * Checks on a fresh database that queued events stay with the account they were stored for, and
 * that the old text an edit keeps for a refusal goes when its message is erased.
 */
import { ME, OTHER, withFreshDatabase } from "@testing/database";
import { at, CHAT, own, store } from "@testing/messages";
import { expect, test } from "vitest";
import { dbService } from "@/db";

withFreshDatabase();

const event = (eventName: string, eventFor: string, hasCallback = false) => ({
  eventName,
  eventData: '{"to":["1"]}',
  eventFor,
  hasCallback,
  dateAdded: 1_700_000_000_000,
});

test("an account gets its own events back in order, and can delete no others", async () => {
  // All three share one date and the names run against the order of storing, so sorting by id is
  // what puts "z" before "a".
  const events = [event("z", ME, true), event("theirs", OTHER), event("a", ME)];
  const [first = 0, theirs = 0] = await Promise.all(events.map(dbService.addPendingsocketEvents));
  expect(await dbService.getPendingSocketEvents()).toMatchObject([events[0], events[2]]);

  // The id exists, but its row belongs to the other account, so the delete matches nothing.
  expect(await dbService.deletePendingSocketEvent(theirs)).toBe(0);
  expect(await dbService.deletePendingSocketEvent(first)).toBe(1);
  expect(await dbService.getPendingSocketEvents(OTHER)).toHaveLength(1);
});

test("what an edit has replaced goes with its message, though the event still waits", async () => {
  await store(own(1), own(2));
  const editOf = (created: string) => ({
    ...event("edit", ME),
    ifRefused: {
      ...{ conversationId: CHAT, created, user: ME, type: "edit", at: 5 },
      before: { at: 0, text: "a secret" },
    },
  });
  const erased = await dbService.addPendingsocketEvents(editOf(at(1)));
  const kept = await dbService.addPendingsocketEvents(editOf(at(2)));
  await dbService.getAnddeleteMessagesByArrayIdsForEveryOne(CHAT, [at(1)]);
  expect(await dbService.getIfRefused(erased, ME)).toBeNull();
  // The second edit shows that erasing one message leaves the replaced text of another alone.
  expect(await dbService.getIfRefused(kept, ME)).toMatchObject({ before: { text: "a secret" } });
});

import { ME, OTHER, withFreshDatabase } from "@testing/database";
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
  const events = [event("z", ME, true), event("theirs", OTHER), event("a", ME)];
  const [first = 0, theirs = 0] = await Promise.all(events.map(dbService.addPendingsocketEvents));
  expect(await dbService.getPendingSocketEvents()).toMatchObject([events[0], events[2]]);

  expect(await dbService.deletePendingSocketEvent(theirs)).toBe(0);
  expect(await dbService.deletePendingSocketEvent(first)).toBe(1);
  expect(await dbService.getPendingSocketEvents(OTHER)).toHaveLength(1);
});

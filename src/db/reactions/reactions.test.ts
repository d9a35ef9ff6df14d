/*
 * Checks that the reactions table holds one row for each person on a message, shows it to one
 * account, and takes in older reaction maps just once.
 */
import { FRIEND, ME, OTHER, signInAs, withFreshDatabase } from "@testing/database";
import { at, listReaction, own, store } from "@testing/messages";
import { expect, test, vi } from "vitest";
import { dbService } from "@/db";

withFreshDatabase();

const react = (sender: string, emoji: string) => listReaction(at(1), emoji, sender);

async function reactions(): Promise<Record<string, string | null>> {
  const rows = await dbService.getReactionsByMessageId(own(1));
  // Building an object by sender would hide a second row of the same person, so duplicates are
  // ruled out first.
  expect(new Set(rows.map(({ sender }) => sender)).size).toBe(rows.length);
  return Object.fromEntries(rows.map(({ sender, emoji }) => [sender, emoji]));
}

async function migrate(): Promise<void> {
  // The copy starts with a 4000 ms wait, whose timer is already pending when the call returns, so
  // it can be fired at once.
  vi.useFakeTimers();
  const migration = dbService.migrateReactionsToTable();
  vi.runOnlyPendingTimers();
  vi.useRealTimers();
  await migration;
}

test("a person has one reaction on a message, seen by one account", async () => {
  await react(FRIEND, "like");
  await react(FRIEND, "heart");
  await react(ME, "sad");
  await dbService.deleteReaction(own(1), ME);
  expect(await reactions()).toEqual({ [FRIEND]: "heart" });
  signInAs(OTHER);
  expect(await reactions()).toEqual({});
});

test("maps are copied into the table once, around newer rows and broken maps", async () => {
  await store(own(0), own(1, { reactions: { like: [FRIEND, OTHER] } }));
  await dbService.ExecuteQuery("WRITE", "UPDATE messages SET reactions = '{' WHERE created = ?", [
    at(0),
  ]);
  await react(FRIEND, "heart");
  await migrate();
  // The friend's heart has a row already, so the "like" from the map is ignored; the other
  // person's is added.
  expect(await reactions()).toEqual({ [FRIEND]: "heart", [OTHER]: "like" });

  // The message's map still lists this person, so a second copy would bring the reaction back if
  // the account weren't marked as done.
  await dbService.deleteReaction(own(1), OTHER);
  await migrate();
  expect(await reactions()).toEqual({ [FRIEND]: "heart" });
});

/*
 * Runs the colour reset twice on a fresh database with two friends. The first run must give them
 * the first two colours with a single change of the shown list, and the second must leave a colour
 * set in between alone.
 */
import { FRIEND, ME, OTHER, withFreshDatabase } from "@testing/database";
import { expect, test } from "vitest";
import { globalState } from "@/core/globalState";
import { appStore } from "@/core/store";
import { dbService } from "@/db";
import { resetFriendColors } from "./resetFriendColors";

withFreshDatabase();

test("hands the colours out from the first, only once, and shows them together", async () => {
  const stored = async () => (await dbService.getMyAllFriends()).map(({ color }) => color);
  // Both friends start with the same late colour and the counter stands at 42, so the first two
  // colours can only come from a counter set back to 0.
  const color = JSON.stringify(globalState.friendColor[40]);
  for (const userNumber of [FRIEND, OTHER])
    await dbService.addBackupFriend({ friendOf: ME, userNumber, secretKey: "k", color });
  globalState.friendsColorCount = 42;

  // The set tells lists apart by identity: the one before and the one after make 2. A refresh
  // after each friend would add more.
  const shown = new Set([appStore.getState().contactsList]);
  const stopWatching = appStore.subscribe(() => shown.add(appStore.getState().contactsList));
  await resetFriendColors();
  stopWatching();
  expect(shown.size).toBe(2);
  expect(await stored()).toEqual(globalState.friendColor.slice(0, 2));

  // Entry 9 lies outside the two colours handed out above, so a second run that recoloured would
  // overwrite it and fail the test.
  const chosen = globalState.friendColor[9];
  await dbService.updateFriend({ userNumber: FRIEND, color: chosen });
  await resetFriendColors();
  expect(await stored()).toContainEqual(chosen);
});

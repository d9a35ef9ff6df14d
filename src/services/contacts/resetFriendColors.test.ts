import { FRIEND, OTHER, withFreshDatabase } from "@testing/database";
import { expect, test } from "vitest";
import { globalState } from "@/core/globalState";
import { dbService } from "@/db";
import { resetFriendColors } from "./resetFriendColors";

withFreshDatabase();

test("hands the colours out from the first, and only once", async () => {
  const stored = async () => (await dbService.getMyAllFriends()).map(({ color }) => color);
  globalState.friendsColorCount = 40;
  for (const userNumber of [FRIEND, OTHER])
    await dbService.addFriend({ userNumber, secretKey: "k" });

  await resetFriendColors();
  expect(await stored()).toEqual(globalState.friendColor.slice(0, 2));

  const chosen = globalState.friendColor[9];
  await dbService.updateFriend({ userNumber: FRIEND, color: chosen });
  await resetFriendColors();
  expect(await stored()).toContainEqual(chosen);
});

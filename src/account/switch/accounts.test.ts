import { ME, OTHER, withFreshDatabase } from "@testing/database";
import { expect, test } from "vitest";
import { dbService } from "@/db";
import { countUnseen } from "./accounts";

withFreshDatabase();

test("the switcher's badge counts the other accounts, not what waited for this one's sign-in", async () => {
  for (const [userNumber, unreadCount] of [[ME, 3] as const, [OTHER, 1] as const]) {
    await dbService.addRemeberAccount({ userNumber, userName: userNumber });
    await dbService.updateRememberdAccountCount({ userNumber, unreadCount, isCountSeen: false });
  }
  expect(await countUnseen()).toBe(1);
});

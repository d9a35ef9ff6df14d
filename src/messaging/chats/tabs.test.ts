/*
 * Checks against a fresh database that the groups' tab leaves out other chats and heeds a pin.
 */
import { withFreshDatabase } from "@testing/database";
import { expect, test } from "vitest";
import { EChatFilterTabs } from "@/core/state/chats";
import { dbService } from "@/db";
import { getChatsForActiveTab } from "./tabs";

withFreshDatabase();

test("a pinned group stands above the others on the groups' tab too", async () => {
  const group = { isGroup: true, chatContainIDs: [] };
  // By `updated` alone "newer" (3) would precede "pinned" (1). "a pair" has the highest, 4, but
  // isn't a group.
  await dbService.addConversation({ ...group, chatId: "pinned", updated: 1, chatPinTime: 2 });
  await dbService.addConversation({ ...group, chatId: "newer", updated: 3 });
  await dbService.addConversation({ chatId: "a pair", updated: 4 });
  const shown = await getChatsForActiveTab(EChatFilterTabs.Groups);
  expect(shown.map(({ chatId }) => chatId)).toEqual(["pinned", "newer"]);
});

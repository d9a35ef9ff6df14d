/*
 * Checks the copying of group keys against a fresh database, with one entry in the credential
 * store that qualifies and three that must be left out.
 */
import { FRIEND, ME, phone, withFreshDatabase } from "@testing/database";
import { expect, test } from "vitest";
import { dbService } from "@/db";
import { fetchAllGroupChatPrefrences } from "./groupKeyMigration";

withFreshDatabase();

test("only the account's own group entries are copied, and no key is blanked", async () => {
  // The group already has a public key here, while its entry below holds an empty one. Copying
  // that blank as it stands would wipe "newer", which the last checks expect to survive.
  await dbService.addConversation({ chatId: "g1", isGroup: true, publicKey: "newer" });
  const entries = {
    [`${ME}_g1`]: { chatId: "g1", sharedKey: "shared", publicKey: "" },
    [`${FRIEND}_g1`]: { chatId: "g1", sharedKey: "not mine" },
    [`${ME}_devicePrivateKey`]: { chatId: "g1", privateKey: "the device's" },
    [`${ME}_chat_room_1_2`]: { chatId: "chat_room_1_2", sharedKey: "a pair's" },
  };
  for (const [name, value] of Object.entries(entries)) {
    await phone.credentials.setInternetCredentialsForServer(name, JSON.stringify(value));
  }

  expect(await fetchAllGroupChatPrefrences()).toMatchObject([{ key: `${ME}_g1` }]);
  expect(await dbService.getConversationsbyId("g1")).toMatchObject({
    sharedKey: "shared",
    publicKey: "newer",
    privateKey: "",
  });
  expect(phone.settings.getSetting(`${ME}_isGroupKeysShifted`)).toBe("true");
});

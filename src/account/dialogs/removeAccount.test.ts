import { say } from "@testing/phones/chatting";
import { befriend } from "@testing/phones/messenger";
import { adaSignedIn, openAccountPhone, signInOn } from "@testing/phones/signIn";
import { expect, test } from "vitest";

test("a removed account leaves neither chats, friends, secrets nor its number on the device", async () => {
  const { server, ada } = await adaSignedIn();
  const { userNumber, dbService, device } = ada;
  const ben = await openAccountPhone(server, "Ben");
  await signInOn(ada, ada);
  await befriend(ada, ben);
  await say(ada, ben, "hello");
  await ada.signOut(true);
  const lists = {
    specialAccessReaction: "global",
    specialAccessNumbers: `222222222,${userNumber}`,
  };
  ada.prefService.setSetting("featureLists", JSON.stringify(lists));

  await ada.removeAccount(userNumber);
  const others = { ...lists, specialAccessNumbers: "222222222" };
  expect(JSON.parse(ada.prefService.getSetting("featureLists"))).toEqual(others);
  expect(await dbService.getAllChatIdsForUser(userNumber)).toEqual([]);
  expect(await dbService.getAllFriendsNumbers(userNumber)).toEqual([]);
  expect(await dbService.getUserByYarvoNumber(userNumber)).toBeNull();
  expect(await dbService.getRememberdAccounts()).toEqual([]);
  const names = Object.keys(device.credentials.getMultipleInternetCredentials());
  expect(names.filter((name) => name.includes(userNumber))).toEqual([]);
});

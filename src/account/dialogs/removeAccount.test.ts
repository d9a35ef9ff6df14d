import { say } from "@testing/chatting";
import { befriend } from "@testing/messenger";
import { adaSignedIn, openAccountPhone, signInOn } from "@testing/signIn";
import { expect, test } from "vitest";

test("a removed account leaves neither chats, friends nor secrets on the device", async () => {
  const { server, ada } = await adaSignedIn();
  const { userNumber, dbService, device } = ada;
  const ben = await openAccountPhone(server, "Ben");
  await signInOn(ada, ada);
  await befriend(ada, ben);
  await say(ada, ben, "hello");
  await ada.signOut(true);

  await ada.removeAccount(userNumber);
  expect(await dbService.getAllChatIdsForUser(userNumber)).toEqual([]);
  expect(await dbService.getAllFriendsNumbers(userNumber)).toEqual([]);
  expect(await dbService.getUserByYarvoNumber(userNumber)).toBeNull();
  expect(await dbService.getRememberdAccounts()).toEqual([]);
  const names = Object.keys(device.credentials.getMultipleInternetCredentials());
  expect(names.filter((name) => name.includes(userNumber))).toEqual([]);
});

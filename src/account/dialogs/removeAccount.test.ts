/*
 * Runs whole phones against a test server to check that removing an account takes its data and
 * secrets off the device. It covers a plain removal, one that is interrupted or fails, one on a
 * full disk, and a later return to the account. Restarting gives a new phone object, so what
 * follows a restart is read from that one.
 */
import { eventually, say, textsOf } from "@testing/phones/chatting";
import { befriend } from "@testing/phones/messenger";
import { adaSignedIn, openAccountPhone, signInOn } from "@testing/phones/signIn";
import { expect, test, vi } from "vitest";
import { ExpectedError } from "@/wire/expected";

test("a removed account leaves neither chats, friends, secrets nor its number on the device", async () => {
  const { server, ada } = await adaSignedIn();
  const { userNumber, dbService, device } = ada;
  const ben = await openAccountPhone(server, "Ben");
  await signInOn(ada, ada);
  await befriend(ada, ben);
  await say(ada, ben, "hello");
  const picked = `${device.files.folders.cache}/pictures/picked.jpg`;
  await device.files.write(picked, "bytes");
  // Removing another number while Ada is signed in must leave the cached picture alone. Her own
  // removal, after the sign-out, has to take it.
  await ada.removeAccount("222222222");
  expect(await device.files.exists(picked)).toBe(true);
  await ada.signOut(true);
  const lists = {
    specialAccessReaction: "global",
    specialAccessNumbers: `222222222,${userNumber}`,
  };
  // Both numbers are in the list, so the removal must cut out hers and keep the rest:
  // "222222222,<hers>" becomes "222222222".
  ada.prefService.setSetting("featureLists", JSON.stringify(lists));

  await ada.removeAccount(userNumber);
  const others = { ...lists, specialAccessNumbers: "222222222" };
  expect(JSON.parse(ada.prefService.getSetting("featureLists"))).toEqual(others);
  expect(await device.files.exists(picked)).toBe(false);
  expect(await dbService.getAllChatIdsForUser(userNumber)).toEqual([]);
  expect(await dbService.getAllFriendsNumbers(userNumber)).toEqual([]);
  expect(await dbService.getUserByYarvoNumber(userNumber)).toBeNull();
  expect(await dbService.getRememberdAccounts()).toEqual([]);
  const names = Object.keys(device.credentials.getMultipleInternetCredentials());
  expect(names.filter((name) => name.includes(userNumber))).toEqual([]);
});

test("a removal that was cut short is finished by the next start, unless the account is back by then", async () => {
  const { ada } = await adaSignedIn();
  const { userNumber, dbService } = ada;
  await ada.signOut(true);
  const step = vi.spyOn(dbService, "deleteAllFriendsofRemovedAccount");
  // A promise that never settles holds the removal at this step, as if the app had been stopped
  // there. That is why the call below isn't awaited.
  step.mockReturnValue(new Promise(() => {}));
  void ada.removeAccount(userNumber);
  // The restart must not come before the removal has reached the held step.
  await eventually(() => step.mock.calls.length).toBe(1);

  ada.device.setConnected(false);
  const later = await ada.restart();
  later.device.setConnected(true);
  await later.finishOwedRemovals();
  expect(await later.dbService.getRememberdAccounts()).toEqual([]);

  // Now the step fails instead of hanging. The removal rejects, and signing in again must cancel
  // what is still owed.
  const failing = vi.spyOn(later.dbService, "deleteAllFriendsofRemovedAccount");
  failing.mockRejectedValue(new ExpectedError("No room"));
  await expect(later.removeAccount(userNumber)).rejects.toThrow("No room");
  expect(await signInOn(later, ada)).toEqual({ kind: "signedIn" });
  // Restored first, so that a removal wrongly carried on would really run and show in the check
  // below, not stop at the mock.
  failing.mockRestore();
  await later.finishOwedRemovals();
  expect(later.globalState.currentUser).toBe(userNumber);
});

test("a full disk keeps none of a removed account's secrets", async () => {
  const { ada } = await adaSignedIn();
  const { userNumber } = ada;
  await ada.signOut(true);
  // Takes the phone as an argument because it is asked before and after the restart.
  const secretsOn = ({ device }: typeof ada) =>
    Object.keys(device.credentials.getMultipleInternetCredentials()).filter((name) =>
      name.includes(userNumber),
    );
  expect(secretsOn(ada)).not.toEqual([]);
  ada.device.setDiskFull(true);
  // The removal may reject on a full disk. Only what is left of the secrets counts here.
  await ada.removeAccount(userNumber).catch(() => {});
  ada.device.setConnected(false);
  expect(secretsOn(await ada.restart())).toEqual([]);
});

// In the second case the step does nothing, since the sign-out with `isDeleteData` has already
// erased the account.
test.each<[string, (ada: Awaited<ReturnType<typeof adaSignedIn>>["ada"]) => Promise<unknown>]>([
  ["removed", (ada) => ada.removeAccount(ada.userNumber)],
  ["erased as it was signed out", async () => {}],
])("whoever signs in to an account that was %s has its people back", async (_, remove) => {
  const { server, ada } = await adaSignedIn();
  const ben = await openAccountPhone(server, "Ben");
  await befriend(ada, ben);
  await say(ben, ada, "hello");
  await ada.signoutProcess({ account: ada.userNumber, isDeleteData: true });
  await remove(ada);
  // Proves that the list is empty first, so Ben can only be back through the sign-in.
  expect(await ada.dbService.getAllFriendsNumbers(ada.userNumber)).toEqual([]);

  expect(await signInOn(ada, ada)).toEqual({ kind: "signedIn" });
  await eventually(() => ada.dbService.getMyFriends()).toMatchObject([{ userName: "Ben" }]);
  // Her keys went with the account. What is written under the former ones is reported as unreadable.
  const { publicKey } = ada.corvelService.get();
  // Ben must hold her new key before he writes, or his message would be made for the former one.
  await eventually(() => ben.dbService.getFriendByNumber(ada.userNumber)).toMatchObject({
    publicKey,
  });
  await say(ben, ada, "are you back?");
  await eventually(() => textsOf(ada, ben)).toContain("are you back?");
});

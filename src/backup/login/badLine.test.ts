/*
 * Signs in while the backup server is out of reach or the app gets killed, and checks that the
 * offer to restore still comes and works afterwards. Each test makes a backup with one message,
 * spoils a single step of the sign-in, and then lets the app catch up as it does on coming to the
 * front or on starting.
 */
import { backUp, backupFriends, signInOnNewPhone, switchOn } from "@testing/phones/backup";
import { eventually, say, textsOf } from "@testing/phones/chatting";
import { dropRequests, signInOn } from "@testing/phones/signIn";
import { expect, test, vi } from "vitest";

test.each([
  ["opens the backup with the PIN once there is a line again", "Backup/recovery"],
  ["is soon offered the backup after all", "generate/aws"],
])("a new phone that signs in on a bad line %s", async (_, request) => {
  const { server, ada, ben } = await backupFriends();
  await say(ada, ben, "hello");
  await switchOn(ada);
  await backUp(ada);

  // Drops only this one request until mend is called, so that the rest of the sign-in goes
  // through.
  const mend = dropRequests(`POST ${request}`);
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  expect(await phone.restoreFromActiveSource()).toBe(false);
  // Only a PIN that doesn't fit leads to the question for the recovery phrase.
  expect(phone.getLastRestoreFailureCode()).not.toBe("no-key");
  mend();
  await phone.backup.catchUp("app-active");
  expect(phone.RestoreOfferStore.getPending()).not.toBeNull();
  expect(await phone.restoreFromActiveSource()).toBe(true);
  expect(await textsOf(phone, ben)).toEqual(["hello"]);
});

test("a phone that is killed as it signs in again is offered the backup of what was erased there", async () => {
  const { ada, ben } = await backupFriends();
  await say(ada, ben, "hello");
  await switchOn(ada);
  await backUp(ada);
  await signInOn(ada, ada);
  await ada.signoutProcess({ account: ada.userNumber, isDeleteData: true });

  // A promise that never settles holds the sign-in at the question for the server's settings. The
  // sign-in is marked as settled only after that answer, so the restart comes before it.
  const asking = vi.spyOn(ada.apiService, "ybGetSettings").mockReturnValue(new Promise(() => {}));
  // Not awaited, because it can't finish.
  void signInOn(ada, ada);
  await eventually(() => asking.mock.calls.length).toBe(1);
  const phone = await ada.restart();
  await phone.backup.catchUp("app-start");
  expect(phone.RestoreOfferStore.getPending()).not.toBeNull();
  expect(await phone.restoreFromActiveSource()).toBe(true);
  expect(await textsOf(phone, ben)).toEqual(["hello"]);
});

/*
 * A new phone signs in to an account that also asks for a mailed code. The offer to restore has to
 * wait until that code has passed, and the restore then brings the chat back.
 */
import { backUp, backupFriends, signInOnNewPhone, switchOn } from "@testing/phones/backup";
import { say, textsOf } from "@testing/phones/chatting";
import { expect, test } from "vitest";

test("whoever owes the mailed code hears of the backup only after it", async () => {
  const { server, ada, ben } = await backupFriends();
  await say(ada, ben, "hello");
  await switchOn(ada);
  await backUp(ada);
  server.store.accounts.update(ada.userNumber, { twoStepEmail: "ada@example.org" });

  const phone = await signInOnNewPhone(server, ada, ada.pin);
  expect(phone.moves.at(-1)).toMatchObject({ routeName: "twoFactorVerification" });
  // The PIN alone must not give away that a backup exists, so no offer may be pending yet.
  expect(phone.RestoreOfferStore.getPending()).toBeNull();
  await phone.mailSignInCode();
  await phone.passSecondStep(await server.lastMailedCode());
  expect(phone.moves.at(-1)).toMatchObject({ routeName: "RestoreBackupScreen" });
  expect(await phone.restoreFromActiveSource()).toBe(true);
  expect(await textsOf(phone, ben)).toEqual(["hello"]);
});

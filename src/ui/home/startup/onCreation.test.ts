import { backUp, backupFriends, signInOnNewPhone, switchOn } from "@testing/phones/backup";
import { eventually, say } from "@testing/phones/chatting";
import { adaSignedIn, dropRequests, openOtherPhone, signInOn } from "@testing/phones/signIn";
import { expect, test } from "vitest";

test("a backup that the server could not name at the sign-in is offered over the first chats", async () => {
  const { server, ada, ben } = await backupFriends();
  await say(ada, ben, "first");
  await switchOn(ada);
  await backUp(ada);

  const mend = dropRequests("POST Backup/setting");
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  mend();
  expect(phone.RestoreOfferStore.shouldShowGate()).toBe(false);
  // The modules of the phone that was opened last.
  const { startHome } = await import("./onCreation");
  startHome();
  await eventually(phone.RestoreOfferStore.shouldShowGate).toBe(true);
});

test("an order to the old phone to erase its data that was lost at the sign-in is given again", async () => {
  const { server, ada } = await adaSignedIn();
  const told = ada.heardOn(ada.EListners.DEVICE_CHANGE_EVENT);
  const phone = await openOtherPhone(server);
  const mend = dropRequests("POST device/changedevice");
  expect(await signInOn(phone, ada, true)).toEqual({ kind: "signedIn" });
  mend();
  const { startHome } = await import("./onCreation");
  startHome();
  await eventually(() => told).toMatchObject([{ clearData: true }]);
});

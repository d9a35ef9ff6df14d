import { backUp, backupFriends, signInOnNewPhone, switchOn } from "@testing/phones/backup";
import { eventually, say } from "@testing/phones/chatting";
import { dropRequests } from "@testing/phones/signIn";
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

/*
 * Takes the screenshot settings through choosing, saving and restarting, with two phones that are
 * friends. The first part forbids screenshots to one contact and leaves the page unsaved, so that
 * the question about saving has to rescue the choice; the friend's chat and a restart then show
 * that it was kept. The second part fills and empties the list of those who are locked out after a
 * screenshot.
 */
import { test } from "vitest";
import type { Phone } from "../harness";
import { frontScreen, unlock } from "../steps/accounts";
import { openChat } from "../steps/chats";
import { openFriends } from "../steps/friends";
import { dismiss, openSetting } from "../steps/settings";

async function openPolicy(phone: Phone) {
  await openSetting(phone, "Screenshot protection");
  const policy = frontScreen(phone, "blockOnScreenShot");
  // The note shows that the page has loaded, and that it admits what this phone can't do.
  await policy.getByText(/this phone can’t enforce it/).waitFor();
  return policy;
}

test("whom screenshots are forbidden is chosen, told to them, and there after a restart", async () => {
  const { ada, ben } = await openFriends({ ada: { theme: "light" } });

  const policy = await openPolicy(ada);
  await policy.getByRole("button", { name: "Only for…" }).click();
  const contacts = frontScreen(ada, "ssBlockContactSelector");
  await contacts.getByRole("button", { name: "Ben" }).click();
  await contacts.getByRole("button", { name: "Done" }).click();
  // As by a slip.
  await policy.getByTestId("back").click();
  await dismiss(ada, "Save your changes?", "Save");
  // The page goes away once the choice is saved, so Ben's chat isn't opened too early.
  await policy.waitFor({ state: "detached" });
  await openChat(ben, "Ada");
  await ben.sees("Ada turned on screenshot protection");

  await ada.restart();
  await unlock(ada);
  const stored = await openPolicy(ada);
  // The count of one is Ben, read back from what outlived the restart.
  await stored.getByRole("button", { name: "Contacts: 1" }).waitFor();

  await stored.getByRole("button", { name: "Lock after a screenshot" }).click();
  const locking = frontScreen(ada, "blockUponScreenShot");
  await locking.getByRole("button", { name: "Add" }).click();
  const list = frontScreen(ada, "blockUponSsContactSelector");
  await list.getByRole("button", { name: "Select all" }).click();
  await list.getByRole("button", { name: "Done" }).click();
  // Ben is taken out again from the page itself, without opening the contact list a second time.
  await locking.getByRole("button", { name: "Remove Ben" }).click();
  await locking.getByRole("button", { name: "Add" }).waitFor();
});

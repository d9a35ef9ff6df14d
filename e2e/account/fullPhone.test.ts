/*
 * Checks that a phone without free storage still lets go of an account, once by signing out and
 * once by the PIN typed in reverse. Both tests prepare the account while there is room, take the
 * room away, and act. Then they start the app again, since a fresh start shows what was really
 * stored.
 */
import { setTimeout as delay } from "node:timers/promises";
import { expect, test } from "vitest";
import { BLANK_PATH } from "../harness";
import { enterPin, frontScreen, PIN, unlock } from "../steps/accounts";
import { messageRow, openChat, write } from "../steps/chats";
import { openAda, openFriends } from "../steps/friends";
import { openSetting } from "../steps/settings";
import { confirmSignOut } from "../steps/signIn";
import { leaveRoom, limitStorage } from "../steps/storage";

test("a sign-out on a full phone holds at the next start, without a line too", async () => {
  const { ada } = await openAda();
  const lock = () => ada.page.getByTestId("pinComponent_View_1");
  await ada.restart();
  // Switched on before the PIN is entered, so that the later restart opens without a lock and the
  // settings can be reached.
  await lock().getByRole("switch").check();
  await enterPin(ada);
  await lock().waitFor({ state: "detached" });

  // Without a line the server can't sign the phone out in its place.
  await ada.cutNetwork();
  await ada.restart();
  await limitStorage(ada, 1);
  await openSetting(ada, "Log out");
  await ada.page.getByTestId("modal_SignoutModal").getByText("Log out", { exact: true }).click();
  await confirmSignOut(ada);
  await frontScreen(ada, "initSelectionPage").waitFor();

  await ada.restart();
  await frontScreen(ada, "initSelectionPage").waitFor();
  await lock().waitFor({ state: "detached" });
});

test("the reverse PIN on a full phone takes the chats, here and at a friend's, though the app is ended behind it", async () => {
  const { ada, ben } = await openFriends();
  await openSetting(ada, "Reverse PIN");
  await ada.page.getByRole("switch", { name: "Reverse PIN" }).click();
  await ada.tap("Confirm");
  await ada.tap("Confirm");
  await enterPin(ada);
  await ada.page.getByRole("switch", { name: "Reverse PIN", checked: true }).waitFor();
  await openChat(ben, "Ada");
  await write(ben, "Burn this");
  await frontScreen(ada, "reversePin").getByTestId("back").click();
  await openChat(ada, "Ben");
  await messageRow(ada, "Burn this").waitFor();
  // Nobody waits for the app, so it keeps some room.
  await ada.hide();
  await expect.poll(() => ada.page.evaluate(() => caches.has("reserve-4"))).toBe(true);

  await ada.kill();
  // A blank page of the same origin lets the storage be filled before the app runs and could use
  // the room itself.
  await ada.start(BLANK_PATH);
  await leaveRoom(ada, 0);
  await ada.open();
  await ada.page.getByTestId("pinComponent_View_1").waitFor();
  await delay(1500);
  // The server takes its time.
  await ada.page.route("**/*", () => {});
  await enterPin(ada, [...PIN].reverse().join(""));
  // Requests that the route leaves unanswered stay pending, so within this second the app has
  // nothing but its own storage to work with before it is killed.
  await delay(1000);
  await ada.kill();

  await ada.start();
  await unlock(ada);
  await ada.noLongerSees("Burn this");
  await ben.noLongerSees("Burn this");
});

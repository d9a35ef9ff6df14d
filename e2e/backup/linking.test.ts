/*
 * Links a laptop to the account of a phone, by a code that the laptop shows and the phone's camera
 * reads, and then uses both side by side. Messages go in both directions, and settings changed on
 * the phone reach pages that are open on the laptop. The first test is one long story whose steps
 * need the earlier ones, up to the removal of the laptop. The second has a browser in which the
 * connection can't even be prepared.
 */
import { expect, test } from "vitest";
import { openWorld, type Phone } from "../harness";
import { enterPin, frontScreen, unlock } from "../steps/accounts";
import { leaveChat, messageRow, openChat, write } from "../steps/chats";
import { contactRow, openContacts, openFriends } from "../steps/friends";
import { answerGroup, createGroup } from "../steps/groups";
import { openFilm } from "../steps/qr";
import { findFlaws } from "../steps/reading";
import { openSetting } from "../steps/settings";
import { signIn, signOut } from "../steps/signIn";

async function openLinkedDevices(phone: Phone): Promise<void> {
  await phone.page.getByTestId("tab_Settings").click();
  await phone.tap("Linked devices");
  await frontScreen(phone, "ScanDevicesList").waitFor();
}

/** The device shows its code, from the start page. */
async function showCode(device: Phone): Promise<Buffer> {
  await device.tap("Log in");
  await device.tap("Link to your phone");
  const code = device.page.getByTestId("linkingCode");
  await code.waitFor();
  // The picture is of the element around the code, not of the bare code.
  return code.locator("..").screenshot();
}

test("a laptop shows a code, the phone reads it, and both have the account", async () => {
  const film = openFilm();
  // The phone is opened with the film's file as its camera, so what the film shows later is what
  // it sees.
  const { world, ada, adas, ben, bens } = await openFriends({
    ada: { camera: film.file, tone: 440 },
  });
  const laptop = await world.phone("laptop", { theme: "light", tone: 440 });
  await createGroup(ada, "Rowing", [bens]);
  await openChat(ben, "Rowing");
  await answerGroup(ben, "Accept");
  // Sent before the laptop is linked. Finding it there shows that the history came along, and not
  // just what is written from then on.
  await write(ada, "Who has the oars?");
  await leaveChat(ada);

  // The code is on the film before the phone goes to its scanner.
  await film.show(ben, await showCode(laptop));
  await openLinkedDevices(ada);
  await frontScreen(ada, "ScanDevicesList").getByRole("button", { name: "Link a device" }).click();
  await enterPin(ada);
  await ada.page.getByTestId("linkProgress").waitFor();
  await ada.sees("Your device is linked.");
  await ada.tap("OK");
  await frontScreen(ada, "messages").waitFor();

  // A freshly linked laptop starts at its lock.
  await unlock(laptop);
  await openChat(laptop, "Rowing");
  await messageRow(laptop, "Who has the oars?").waitFor();
  await write(laptop, "They are in the boathouse");
  await openChat(ada, "Rowing");
  await messageRow(ada, "They are in the boathouse").waitFor();
  await leaveChat(laptop);
  await openContacts(laptop);
  await contactRow(laptop, { name: "Ben", number: bens }).waitFor();

  // Changes that are made on the phone show on a page that is open here, and aren't overwritten.
  const slow = ({ page }: Phone) => page.getByRole("button", { name: /^Slow/ });
  await leaveChat(ada);
  await openSetting(laptop, "Notifications");
  // The laptop's page has to be open before the phone saves, or it would simply load the new
  // choice and prove nothing about live changes.
  await slow(laptop).waitFor();
  await openSetting(ada, "Notifications");
  await slow(ada).click();
  await ada.tap("Save");
  // The laptop saves only after this, since a page that still held the old choice would write it
  // back.
  await expect.poll(() => slow(laptop).getAttribute("aria-pressed")).toBe("true");
  await laptop.tap("Save");

  // Somebody who signed in again on this device with the Quon would log the phone out.
  await openSetting(laptop, "Log out");
  await laptop.sees("Logging out of Quon");
  await laptop.noLongerSees(/^Keep your Quon/);
  // Only the wording is checked. Escape leaves the page without logging out, as the laptop is
  // still needed.
  await laptop.page.keyboard.press("Escape");

  await openSetting(laptop, "Lock after a screenshot");
  // Again the laptop's list is open first, and Ben has to appear in it without a tap there.
  await frontScreen(laptop, "blockUponScreenShot").getByRole("button", { name: "Add" }).waitFor();
  await openSetting(ada, "Lock after a screenshot");
  await frontScreen(ada, "blockUponScreenShot").getByRole("button", { name: "Add" }).click();
  await ada.tap("Select all");
  await ada.tap("Done");
  await laptop.page.getByRole("button", { name: "Remove Ben" }).waitFor();
  await ada.page.getByRole("button", { name: "Back" }).last().click();

  // Somebody who shares the laptop logs her out at its lock, to get at his own account. She loses nothing by that.
  await signOut(laptop);
  // She comes back without a new code, and what she wrote on the laptop itself is there as well.
  await signIn(laptop, adas);
  await openChat(laptop, "Rowing");
  await messageRow(laptop, "They are in the boathouse").waitFor();

  await openLinkedDevices(ada);
  // The device's name has little room here, and may not push the button out.
  const browser = await ada.page.context().newCDPSession(ada.page);
  // Twice the browser's usual 16 pixels, on a page that is then made only 280 wide.
  await browser.send("Page.setFontSizes", { fontSizes: { standard: 32 } });
  await ada.page.setViewportSize({ width: 280, height: 653 });
  // The function runs inside the page, so it can't use anything from this module. It's polled
  // because the layout may need a moment after the change of size.
  await expect.poll(() => ada.page.evaluate(findFlaws)).toEqual([]);
  await ada.tap(/^Remove /);
  await ada.sees("Delete “Chrome on Linux” from your linked devices?");
  await ada.tap("Delete");
  // The laptop learns of its removal by itself, as nothing is tapped there.
  await laptop.sees(/no longer linked/);
  await ada.sees("Yarvo on your other devices");
});

test("a browser that can't be linked says so once, and not again and again", async () => {
  const world = await openWorld();
  const laptop = await world.phone("laptop");
  // Linking needs a WebRTC connection, and that needs a certificate. The function is replaced
  // before the code's page opens, so that the first attempt fails already.
  await laptop.page.evaluate(() => {
    RTCPeerConnection.generateCertificate = () =>
      Promise.reject(new DOMException("Switched off", "NotAllowedError"));
  });
  await laptop.tap("Log in");
  await laptop.tap("Link to your phone");
  const alerts = laptop.page.getByTestId("alert");
  await alerts.first().waitFor();
  // An attempt that is repeated would bring its alert a little later, and a count taken at once
  // would miss it.
  await laptop.page.waitForTimeout(1000);
  expect(await alerts.count()).toBe(1);
});

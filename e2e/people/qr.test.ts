/*
 * Drives QR codes through their whole round: one phone shows a code, the test takes it as an
 * image, and another phone reads it from a filmed picture or from its photos. A film is handed to
 * a phone as its camera when the phone is opened, and what it shows is swapped later while the
 * test runs. The tests cover contact and group cards, the codes that compare a chat's encryption
 * key, and the messages for codes, photos and cameras that lead nowhere.
 */
import { readFileSync } from "node:fs";
import { encodeQR } from "qr";
import { expect, test } from "vitest";
import { openWorld, type Phone } from "../harness";
import { frontScreen, register, unlock } from "../steps/accounts";
import { enterChat, messageRow, openChat, openProfile } from "../steps/chats";
import { addFriend } from "../steps/friends";
import { createGroup, groupFooter, openGroupDetails } from "../steps/groups";
import { fixture, pick } from "../steps/picking";
import { openFilm, openOwnCard, shareThroughSheet, takeCard } from "../steps/qr";
import { dismiss, setDecoyPin } from "../steps/settings";

const DECOY = "1112";

/**
 * Only the type is imported, so the probe's code isn't loaded into the test process itself.
 */
type QrProbe = typeof import("../probes/qr.probe");

/**
 * Screens underneath may keep their own Back button in the page, and a click on several matches
 * would fail. The last match is taken as the one in front.
 */
const back = (phone: Phone) => phone.page.getByRole("button", { name: /^Back/ }).last().click();

const camera = (phone: Phone) => frontScreen(phone, "QrCamera");
const openCamera = (phone: Phone) => phone.tap("Scan a QR code");
const closeCamera = (phone: Phone) =>
  camera(phone).getByRole("button", { name: "Close", exact: true }).click();

/**
 * Expects the chat to be open already. It returns once the digits are there, so that a picture
 * taken next doesn't catch a half-loaded page.
 */
async function openVerification(phone: Phone): Promise<void> {
  const profile = await openProfile(phone);
  await profile.getByRole("button", { name: "Verify encryption" }).click();
  await frontScreen(phone, "EncryptionDetailPage").getByTestId("keyDigits").waitFor();
}

/**
 * Every buffer goes in as photo.jpg with a JPEG type, even the GIF made in the last test, so
 * neither name nor type tells what the bytes are.
 */
const choosePhoto = (phone: Phone, buffer: Buffer) =>
  pick(phone, () => phone.tap("Choose a photo"), {
    name: "photo.jpg",
    mimeType: "image/jpeg",
    buffer,
  });

test("a friend is added by a card in front of the camera or among the photos, and a group by its own", async () => {
  const world = await openWorld();
  const film = openFilm();
  const [ada, ben, eva] = await Promise.all([
    world.phone("phone-a"),
    world.phone("phone-b", { theme: "light", camera: film.file }),
    world.phone("phone-c"),
  ]);
  const [, bens] = await Promise.all([
    register(ada, "Ada"),
    register(ben, "Ben"),
    register(eva, "Eva"),
  ]);
  await openOwnCard(ada);
  const card = await takeCard(ada);

  await film.show(ada, card);
  await openOwnCard(ben);
  await openCamera(ben);
  await ben.sees("Ada");
  // The card is still in front of the camera, but somebody who cancels can leave.
  await ben.tap("Cancel");
  await ben.sees("Scanning…");
  await closeCamera(ben);
  // The film hasn't changed, so opening the camera anew has to offer the same card a second time,
  // although it was cancelled before.
  await openCamera(ben);
  await ben.tap("Add to contacts");
  await enterChat(ben);
  await messageRow(ben, "Ada").first().waitFor();

  // A code that was replaced leads nowhere, and the new one does at once.
  await ada.tap("Replace this QR code");
  // The countdown has just begun and may read 03:00 or already 02:59, so both minutes are
  // accepted.
  await ada.sees(/You can replace this code in 0[23]:/);
  await openOwnCard(eva);
  await openCamera(eva);
  await choosePhoto(eva, card);
  await dismiss(eva, "This link can’t be used any more");
  // Ada's screen is captured again here. The earlier image still holds the replaced code, which
  // was refused a step before.
  await choosePhoto(eva, await takeCard(ada));
  await eva.tap("Add to contacts");
  await enterChat(eva);

  await back(ada);
  await ada.page.getByTestId("tab_messages").click();
  // The slash in the name is there for the shared picture: a file name can't hold it, and the
  // check below expects "Climbers - Sunday" instead.
  await createGroup(ada, "Climbers / Sunday", [bens]);
  const page = await openGroupDetails(ada);
  await page.getByRole("button", { name: "Invite by link" }).click();
  await frontScreen(ada, "groupLink").getByText("/group/").waitFor();
  await ada.tap("Share");
  await ada.page.getByTestId("modal_groupLinkShareModal").getByText("QR code").click();
  await ada.page.getByTestId("qrCard").waitFor();
  expect(await shareThroughSheet(ada)).toEqual({
    text: expect.stringMatching(/^http\S+\/group\/\S+\n$/),
    name: expect.stringMatching(/^Yarvo_group_Climbers - Sunday_\d{9}\.jpg$/),
    type: "image/jpeg",
  });
  await back(eva);
  await openOwnCard(eva);
  await openCamera(eva);
  // Ada still has the group's card open, so this captures the group's code and not her own.
  await choosePhoto(eva, await takeCard(ada));
  await enterChat(eva);
  await groupFooter(eva).getByRole("button", { name: "Ask to join" }).waitFor();
});

test("the codes of a chat's key match for its two people, until the key changes", async () => {
  const world = await openWorld({ probe: new URL("../probes/qr.probe.ts", import.meta.url) });
  const film = openFilm();
  const [ada, ben, eva] = await Promise.all([
    world.phone("phone-a", { camera: film.file }),
    world.phone("phone-b", { theme: "light" }),
    world.phone("phone-c"),
  ]);
  const [a, b, c] = await Promise.all([
    register(ada, "Ada"),
    register(ben, "Ben"),
    register(eva, "Eva"),
  ]);
  await addFriend(ada, { name: "Ben", number: b });
  await addFriend(ada, { name: "Eva", number: c });
  await addFriend(ben, { name: "Ada", number: a });
  await addFriend(eva, { name: "Ada", number: a });

  // Works for Ben and Eva alike, since each of them has a chat with Ada. The result is a picture
  // of the code, ready to be filmed.
  const codeOn = async (phone: Phone) => {
    await openChat(phone, "Ada");
    await openVerification(phone);
    return phone.page.getByRole("img", { name: /encryption/ }).screenshot();
  };
  // The film changes before the tap, or Ada's camera could still read the previous code.
  const scan = async (code: Buffer) => {
    await film.show(eva, code);
    await ada.tap("Scan");
  };
  const [bensCode, evasCode] = [await codeOn(ben), await codeOn(eva)];
  await openChat(ada, "Ben");
  await openVerification(ada);
  await scan(bensCode);
  await ada.sees("The codes match");
  // Eva's code is a real one and has Ada in it too, but it belongs to another chat than the one
  // Ada is checking.
  await scan(evasCode);
  await ada.sees("The codes don’t match");

  const [adasProbe, bensProbe] = [ada.probe<QrProbe>(), ben.probe<QrProbe>()];
  await bensProbe.changeKey();
  const digits = await bensProbe.sharedDigits(a);
  // Ben's new key reaches Ada's phone with a delay. Scanning before both sides give the same
  // digits could still compare against the old key, and Ben's old code would match.
  await expect.poll(() => adasProbe.sharedDigits(b)).toBe(digits);
  await scan(bensCode);
  await ada.sees("The codes don’t match");
});

test("a code of somebody else's making, a photo without one and a missing camera are told", async () => {
  const world = await openWorld();
  const film = openFilm();
  const phone = await world.phone("phone-a", { camera: film.file });
  await register(phone, "Ada");
  // A readable QR code with a foreign link in it, which tells this case apart from a photo without
  // any code.
  const strange = Buffer.from(encodeQR("https://localhost.example/invite/1", "gif", { scale: 9 }));
  await film.show(phone, strange);
  await openOwnCard(phone);
  const card = await takeCard(phone);
  await openCamera(phone);
  await phone.sees("This isn’t a Yarvo QR code.");
  await choosePhoto(phone, strange);
  await dismiss(phone, "This isn’t a Yarvo QR code.");
  await choosePhoto(phone, readFileSync(fixture("sideways.jpg")));
  await dismiss(phone, "There’s no QR code in this photo");
  await choosePhoto(phone, card);
  await dismiss(phone, "It may be your own");

  // After the decoy PIN there is no code to show, and none leads anywhere.
  await closeCamera(phone);
  await back(phone);
  await setDecoyPin(phone, DECOY);
  await phone.hide();
  await phone.bringBack();
  await unlock(phone, DECOY);
  await openOwnCard(phone);
  await phone.sees("Couldn’t get your QR code");
  await openCamera(phone);
  // The card that was recognised as possibly one's own before the decoy PIN must now look like any
  // dead link.
  await choosePhoto(phone, card);
  await dismiss(phone, "This link can’t be used any more");
  await closeCamera(phone);

  const failCamera = (name: string) =>
    phone.page.evaluate((reason) => {
      // The replacement lives in the running page and affects only later requests for the camera.
      // The second argument of DOMException becomes the error's name, by which the two failures
      // differ.
      navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException("", reason));
    }, name);
  await failCamera("NotFoundError");
  await openCamera(phone);
  await dismiss(phone, "This phone has no camera");
  await failCamera("NotAllowedError");
  await phone.tap("Turn on the camera");
  await phone.sees("Yarvo isn’t allowed to use the camera.");
  await phone.page.keyboard.press("Escape");

  await phone.page.evaluate(() => {
    // A promise that never settles acts as a prompt nobody answers. The mark on the body shows
    // that the app has asked, and the test must see it before hiding the phone.
    navigator.mediaDevices.getUserMedia = () => {
      document.body.dataset.asked = "true";
      return new Promise(() => {});
    };
  });
  await phone.tap("Turn on the camera");
  await phone.page.locator("[data-asked]").waitFor({ state: "attached" });
  // The browser's prompt for the camera stays open. Only that may cover the app once.
  await phone.hide();
  await phone.bringBack();
  await phone.page.getByTestId("qrCamera").getByRole("progressbar").waitFor();
  // The prompt is still pending, yet this second time away has to bring up the lock.
  await phone.hide();
  await phone.page.getByTestId("pinComponent_View_1").waitFor();
});

import { readFile } from "node:fs/promises";
import { expect, test } from "vitest";
import { BLANK_PATH, openWorld, type World } from "../harness";
import type { Phone } from "../harness/phone";
import {
  chooseName,
  enterPin,
  frontScreen,
  register,
  seeWrongPin,
  unlock,
} from "../steps/accounts";

const probe = new URL("../probes/signup.probe.ts", import.meta.url);
/** Node knows no names under localhost. */
const fetchStored = ({ server }: World, address: string) =>
  fetch(server.url + new URL(address).pathname);

const inPage = (phone: Phone) => phone.probe<typeof import("../probes/signup.probe")>();

const FIRST_AVATAR = "src/assets/avatars/AVATAR-10.png";
/** What the account is stored with. */
const ENGINE = /\/database\.worker-/;
const PHOTO = "src/assets/avatars/AVATAR-53.png";

async function failsWithoutNetwork(phone: Phone, step: () => Promise<void>): Promise<void> {
  await phone.cutNetwork();
  await step();
  await phone.page
    .getByRole("alertdialog")
    .getByText(/connection/i)
    .waitFor();
  await phone.restoreNetwork();
  await phone.tap("OK");
}

test("a person signs up although the network fails at every step, and the PIN opens the app", async () => {
  const world = await openWorld({ probe, firstVisit: true });
  const phone = await world.phone("phone-a", { path: BLANK_PATH });
  await phone.page.route(ENGINE, (route) => route.abort());
  await phone.open();

  await chooseName(phone, "Yarvo fan");
  await phone.sees("“Yarvo fan” can’t be a screen name");
  await phone.tap("OK");
  await phone.page.getByRole("textbox").fill("Mara");
  await failsWithoutNetwork(phone, () => phone.tap("Next"));
  await phone.tap("Next");

  await phone.tap("Use a 6-digit PIN instead");
  await enterPin(phone, "135790");
  // A screen reader goes on from what has the focus.
  const focused = phone.page.locator(":focus");
  await focused.getByText("Confirm your PIN").waitFor();
  await enterPin(phone, "135791");
  await seeWrongPin(phone, "That isn’t the PIN you chose");
  await failsWithoutNetwork(phone, () => enterPin(phone, "135790"));
  await phone.noLongerSees("Check your connection");
  await enterPin(phone, "135790");
  await phone.sees("Check your connection");
  await phone.page.unroute(ENGINE);
  await phone.tap("OK");
  await enterPin(phone, "135790");

  await focused.and(frontScreen(phone, "avatarScreen")).waitFor();
  await phone.page.getByRole("radio", { name: "Avatar 1", exact: true }).check();
  await failsWithoutNetwork(phone, () => phone.tap("Next"));
  await phone.tap("Next");
  await frontScreen(phone, "messages").waitFor();
  const stored = await fetchStored(world, await inPage(phone).ownPictureAddress());
  expect(Buffer.from(await stored.arrayBuffer()).equals(await readFile(FIRST_AVATAR))).toBe(true);

  await phone.hide();
  await phone.bringBack();
  await unlock(phone, "135790");
  await phone.restart();
  await unlock(phone, "135790");
  await frontScreen(phone, "messages").waitFor();
});

test("an own photo becomes the profile picture once the server has it, and can be removed", async () => {
  const world = await openWorld({ probe });
  const phone = await world.phone("phone-a");
  const { openPictureChooser, ownPictureAddress } = inPage(phone);
  const chooser = phone.page.getByTestId("modal_ProfileOptionModal");
  await register(phone, "Mara");

  await openPictureChooser();
  const [picker] = await Promise.all([phone.page.waitForEvent("filechooser"), phone.tap("Photos")]);
  await picker.setFiles(PHOTO);
  await phone.tap("Use Photo");
  await phone.page.getByTestId("modal_ImageCropModal").waitFor({ state: "detached" });
  await phone.page.getByAltText("The picture you chose").waitFor();
  await failsWithoutNetwork(phone, () => phone.tap("Set"));
  const withoutAddress = { json: { status: "ok", data: "Saved" } };
  phone.expectErrors(/The upload gave no address/);
  await phone.page.route(/uploadprofile/, (route) => route.fulfill(withoutAddress), { times: 1 });
  await phone.tap("Set");
  await phone.tap("OK");
  await expect.poll(() => ownPictureAddress()).toBe("");

  await phone.tap("Set");
  await chooser.waitFor({ state: "detached" });
  const address = await ownPictureAddress();
  expect((await fetchStored(world, address)).headers.get("content-type")).toBe("image/jpeg");

  await openPictureChooser();
  await phone.tap("Remove picture");
  await chooser.waitFor({ state: "detached" });
  await expect.poll(() => ownPictureAddress()).toBe("");
  expect((await fetchStored(world, address)).status).toBe(404);
});

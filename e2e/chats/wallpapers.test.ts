import { registerPhone } from "@testing/phones/accounts";
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import type { Phone } from "../harness";
import { SIZES } from "../harness/browser";
import { frontScreen, unlock } from "../steps/accounts";
import { leaveChat, leaveProfile, openChat, openProfile } from "../steps/chats";
import { addFriend, openAda } from "../steps/friends";
import { boxOf, restOf } from "../steps/gestures";
import { fixture, mediaIn, pick } from "../steps/picking";

const MEDIA = "/documents/Yarvo";
const PHOTOS = `${MEDIA}/wallpapers`;

const themeScreen = (phone: Phone) => frontScreen(phone, "SelectWallpaper");
const sheet = (phone: Phone) => phone.page.getByTestId("modal_WallpaperSelectionModal");
const button = (within: Locator, name: string | RegExp) =>
  within.getByRole("button", { name, exact: true });

async function openThemeOfChat(phone: Phone): Promise<void> {
  await button(await openProfile(phone), "Chat theme").click();
  await themeScreen(phone).getByRole("slider").waitFor();
}

async function openThemeOfAll(phone: Phone): Promise<void> {
  await phone.page.getByTestId("tab_Settings").click();
  await phone.page.getByText("Change theme").click();
  await themeScreen(phone).getByRole("slider").waitFor();
}

async function openTab(phone: Phone, name: string): Promise<void> {
  await button(themeScreen(phone), "Wallpaper").click();
  await sheet(phone).getByRole("radio", { name, exact: true }).click();
}

async function choose(phone: Phone, tab: string, name: string): Promise<void> {
  await openTab(phone, tab);
  await button(sheet(phone), name).click();
  await button(sheet(phone), "Set").click();
  await sheet(phone).waitFor({ state: "detached" });
}

async function saveTheme(phone: Phone): Promise<void> {
  await button(themeScreen(phone), "Save").click();
  await button(themeScreen(phone), "Back").click();
}

async function chooseOwnPhoto(phone: Phone): Promise<void> {
  await openThemeOfAll(phone);
  await openTab(phone, "My photos");
  await pick(phone, () => phone.tap("Choose photo"), fixture("sideways.jpg"));
  await phone.tap("Use Photo");
  await button(sheet(phone), "Photo 1").waitFor();
  await button(sheet(phone), "Set").click();
  await sheet(phone).waitFor({ state: "detached" });
  await saveTheme(phone);
}

/** As on a phone that has the chats from a backup or a link, and their looks with them. */
function forgetPictures(phone: Phone, path: string): Promise<void> {
  return phone.page.evaluate(async (steps) => {
    let folder = await navigator.storage.getDirectory();
    for (const step of steps) folder = await folder.getDirectoryHandle(step);
    for await (const name of folder.keys()) await folder.removeEntry(name);
  }, `files${path}`.split("/"));
}

const drawnWallpaper = (phone: Phone) =>
  phone.page.locator('[data-position="front"] [data-testid="chat_View_1"]');

/** What the chat or the preview in front has behind it; nothing while that is the app's own picture. */
function wallpaper(phone: Phone) {
  return expect.poll(() =>
    phone.page.evaluate(() => {
      const found = document.querySelector('[data-position="front"] [data-testid="chat_View_1"]');
      if (!found) return undefined;
      const { backgroundColor, backgroundImage } = getComputedStyle(found);
      return backgroundImage === "none" ? backgroundColor : "picture";
    }),
  );
}

test("a chat has a picture, all others a colour, and then a photo until it is removed", async () => {
  const { world, ada } = await openAda({
    probe: new URL("../probes/wallpapers.probe.ts", import.meta.url),
  });
  const { userNumber } = await registerPhone(world.server, { userName: "Cleo" });
  await addFriend(ada, { name: "Cleo", number: userNumber });

  await openChat(ada, "Ben");
  await openThemeOfChat(ada);
  await wallpaper(ada).toBeUndefined();
  await choose(ada, "Wallpapers", "Engraved 2");
  await wallpaper(ada).toBe("picture");
  await themeScreen(ada).getByRole("slider").press("End");
  await themeScreen(ada).getByRole("radio", { name: "Ocean" }).click();
  await saveTheme(ada);
  await leaveProfile(ada);
  await wallpaper(ada).toBe("picture");

  // What isn't on the phone yet can't be chosen without a network.
  await openThemeOfChat(ada);
  await ada.cutNetwork();
  await openTab(ada, "Art");
  await button(sheet(ada), "Art 1").click();
  // The notice shows for three seconds.
  await Promise.all([ada.sees(/Couldn’t load the wallpaper/), button(sheet(ada), "Set").click()]);
  await button(sheet(ada), "Cancel").click();
  await ada.restoreNetwork();
  await wallpaper(ada).toBe("picture");
  await button(themeScreen(ada), "Back").click();
  await leaveProfile(ada);
  await leaveChat(ada);

  await openThemeOfAll(ada);
  await choose(ada, "Colours", "Colour 13");
  await saveTheme(ada);
  await forgetPictures(ada, `${MEDIA}/stickers`);
  await ada.restart();
  await unlock(ada);
  await openChat(ada, "Cleo");
  await wallpaper(ada).toBe("rgb(233, 196, 106)");
  await leaveChat(ada);
  await openChat(ada, "Ben");
  await wallpaper(ada).toBe("picture");
  await leaveChat(ada);

  await chooseOwnPhoto(ada);
  await openChat(ada, "Cleo");
  await wallpaper(ada).toBe("picture");
  expect(await mediaIn(ada, PHOTOS)).toHaveLength(1);

  // A keyboard shrinks the page, and the wallpaper stays where it is.
  await restOf(frontScreen(ada, "chat"));
  const place = await boxOf(drawnWallpaper(ada));
  await ada.page.setViewportSize({ ...SIZES.usual, height: 500 });
  expect(await boxOf(drawnWallpaper(ada))).toEqual(place);
  await ada.page.setViewportSize(SIZES.usual);

  await openThemeOfChat(ada);
  await openTab(ada, "My photos");
  await button(sheet(ada), "Delete photo 1").click();
  await ada.tap("Confirm");
  await ada.sees(/stays on this phone/);
  await button(sheet(ada), "Cancel").click();
  await wallpaper(ada).toBeUndefined();
  await button(themeScreen(ada), "Back").click();
  await leaveProfile(ada);
  await wallpaper(ada).toBeUndefined();
  expect(await mediaIn(ada, PHOTOS)).toEqual([]);
  await leaveChat(ada);

  await ada.probe<typeof import("../probes/wallpapers.probe")>().inviteToThemes();
  await ada.tap("Choose a theme");
  await button(themeScreen(ada), "Reset").click();
  await button(themeScreen(ada), "Save").click();
  await frontScreen(ada, "messages").waitFor();

  // A photo stays on the phone that chose it, and on other phones the chat doesn't take the colours
  // that belong to it.
  await chooseOwnPhoto(ada);
  await forgetPictures(ada, PHOTOS);
  await ada.restart();
  await unlock(ada);
  await openChat(ada, "Cleo");
  await wallpaper(ada).toBeUndefined();
});

/*
 * Checks the help that the app offers: tutorial videos, linked pages and the quick guide. The
 * first test writes its own list of videos and puts the clips into the site folder, since both
 * folders are known only once the world is open. The second follows links into new browser pages
 * and measures them there. The third uses a probe to open the guide, once as a newcomer and once
 * afterwards, because the first pass ends the first run and so changes what the second one shows.
 */
import { copyFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { readSettings, type Settings } from "@server/settings";
import { expect, test } from "vitest";
import { openWorld } from "../harness";
import { ADDRESS } from "../harness/browser";
import type * as GuidesProbe from "../probes/guides.probe";
import { frontScreen, register } from "../steps/accounts";
import { openAda } from "../steps/friends";
import { fixture } from "../steps/picking";
import { openSetting, openSettings, settingRow } from "../steps/settings";

const probe = new URL("../probes/guides.probe.ts", import.meta.url);

test("the videos that the server is given play one at a time", async () => {
  // The settings hold this very array, so it has to be filled by push later on; assigning a new
  // one would leave the settings with the empty list.
  const tutorials: Settings["tutorials"] = [];
  const world = await openWorld({ settings: { tutorials } });
  const lessons = ["First steps", "A first chat"].map((title, index) => ({
    category: "features",
    url: `${ADDRESS.publicUrl}/lesson${index}.mp4`,
    title,
  }));
  const list = join(world.server.dataFolder, "tutorials.json");
  await writeFile(list, JSON.stringify(lessons));
  tutorials.push(...readSettings({ YARVO_TUTORIALS: list }).tutorials);
  for (const index of [0, 1]) {
    // Both lessons are the same clip under two names, lesson0.mp4 and lesson1.mp4, matching the
    // addresses in the list.
    await copyFile(fixture("located.mp4"), join(world.siteFolder, `lesson${index}.mp4`));
  }

  const phone = await world.phone("phone-a");
  await register(phone, "Ada");
  await openSetting(phone, "Tutorials");
  await phone.tap(/^Calls/);
  await phone.sees("There are no videos here yet");
  await phone.tap("Back");
  await phone.tap(/^Basics/);

  // Gives one boolean for each video in page order, so [true, false] means that the first plays
  // and the second is paused.
  const playing = () =>
    phone.page
      .locator("video")
      .evaluateAll((videos) =>
        videos.map((video) => video instanceof HTMLVideoElement && !video.paused),
      );
  await phone.sees("First steps");
  await expect.poll(playing).toEqual([true, false]);
  await phone.tap("Next");
  await phone.sees("A first chat");
  await expect.poll(playing).toEqual([false, true]);
  await phone.hide();
  await expect.poll(playing).not.toContain(true);
});

test("the pages that the app links to open once and in its theme, and support can be reached", async () => {
  const { ada: phone } = await openAda({ settings: { supportEmail: "help@chat.example.org" } });
  await openSettings(phone);
  for (const [row, text] of [
    ["FAQ", "What is a Quon?"],
    ["Privacy policy", "after 30 days at the latest"],
    ["Terms", "What you may not do"],
  ] as const) {
    // The wait has to begin before the click, or the new page could open unnoticed. The double
    // click tries to open it twice.
    const [page] = await Promise.all([
      phone.page.context().waitForEvent("page"),
      settingRow(phone, row).first().dblclick(),
    ]);
    await page.getByText(text).waitFor();
    // Leaves time for a second page to turn up, which the count below would then show: the app's
    // own page and one linked page make two.
    await page.waitForTimeout(500);
    expect(phone.page.context().pages()).toHaveLength(2);
    await page.setViewportSize({ width: 320, height: 568 });
    const look = await page.evaluate(() => [
      document.documentElement.scrollWidth,
      getComputedStyle(document.body).backgroundColor,
    ]);
    // A scroll width equal to the 320 pixels of the window means that nothing sticks out sideways.
    expect(look).toEqual([320, "rgb(0, 0, 0)"]);
    await page.close();
  }

  await settingRow(phone, "Contact us").getByText("help@chat.example.org").waitFor();
});

test("the quick guide leads a newcomer to his chats, and anybody else back", async () => {
  const world = await openWorld({ probe });
  const phone = await world.phone("phone-a");
  await register(phone, "Ada");
  const guides = phone.probe<typeof GuidesProbe>();
  const openGuide = async () => {
    await openSetting(phone, "Our mission");
    await phone.sees("Who it’s for");
    await guides.openQuickGuide();
    await frontScreen(phone, "quickGuide").waitFor();
  };

  // Before version 120, Chrome on an old phone knows masks only by their prefix, and drew squares.
  await phone.page.evaluate(() =>
    Object.defineProperty(CSSStyleDeclaration.prototype, "maskImage", { set() {} }),
  );
  await openGuide();
  const drawing = frontScreen(phone, "quickGuide").locator("figure i").first();
  const maskOf = (element: Element) => getComputedStyle(element).getPropertyValue("mask-image");
  // The computed value would be "none" without a mask, so "url(" proves that the drawing got one
  // although maskImage ignores what is assigned.
  expect(await drawing.evaluate(maskOf)).toContain("url(");
  await phone.tap("Skip");
  await frontScreen(phone, "messages").waitFor();
  await expect.poll(guides.isFirstRun).toBe(false);

  await openGuide();
  // The first run is over, so the first page offers neither button; Finish comes into reach on the
  // last page, and leads back to where the guide was opened.
  expect(await phone.page.getByRole("button", { name: /Skip|Finish/ }).count()).toBe(0);
  await phone.tap("Page 10 of 10");
  await phone.tap("Finish");
  await frontScreen(phone, "MissionStatement").waitFor();
});

import { readFile } from "node:fs/promises";
import { setTimeout as delay } from "node:timers/promises";
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { EMsgTypes } from "@/wire/enums";
import { SIZES } from "../harness/browser";
import type { Phone } from "../harness/phone";
import { frontScreen, unlock } from "../steps/accounts";
import { messageRow, messageRows, openChat, openProfile, write } from "../steps/chats";
import { whileClocksStand } from "../steps/clocks";
import { openAda, openFriends } from "../steps/friends";
import { putFingerOn, restOf } from "../steps/gestures";
import { isDrawn } from "../steps/media";
import { overlay, react } from "../steps/messageActions";

const PHOTO = { type: EMsgTypes.image };
const VIDEO = { type: EMsgTypes.video, imageMetaData: { width: 96, height: 64 } };

const probeOf = (phone: Phone) => phone.probe<typeof import("../probes/pictures.probe")>();
const filesOn = (phone: Phone) => expect.poll(() => probeOf(phone).storedFiles());
const bubbleOf = (phone: Phone, created: string) => phone.page.getByTestId(`message_${created}`);
const viewer = (phone: Phone) => phone.page.getByTestId("mediaViewer");
const button = (within: Locator, name: string | RegExp) =>
  within.getByRole("button", { name, exact: true });
const readClip = (name = "clip.mp4") =>
  readFile(new URL(`../fixtures/${name}`, import.meta.url), "base64");

async function closeViewer(phone: Phone): Promise<void> {
  await button(viewer(phone), "Back").click();
  await viewer(phone).waitFor({ state: "detached" });
}

async function choose(phone: Phone, created: string, action: string): Promise<void> {
  await bubbleOf(phone, created).getByRole("group").click({ button: "right" });
  await overlay(phone).getByRole("menuitem", { name: action }).click();
}

async function eraseForEveryone(phone: Phone, created: string): Promise<void> {
  await choose(phone, created, "Erase");
  await phone.tap(/everyone/i);
}

/** From the fourth of an album's six pictures to the last, which each turn of the phone keeps whole. */
async function turnAround(phone: Phone): Promise<void> {
  const { page } = phone;
  const shown = viewer(phone).locator("[aria-hidden=false] img");
  const browser = await page.context().newCDPSession(page);
  const cutOut = { left: 47, right: 47 };
  await browser.send("Emulation.setSafeAreaInsetsOverride", { insets: cutOut });
  // The first turn comes while the pages still scroll.
  for (const _ of [5, 6]) await page.keyboard.press("ArrowRight");
  await button(viewer(phone), "Next").waitFor({ state: "detached" });
  const last = await shown.getAttribute("src");

  for (const size of [SIZES.onItsSide, SIZES.usual, SIZES.onItsSide]) {
    await page.setViewportSize(size);
    await expect.poll(() => shown.boundingBox()).toEqual({ x: 0, y: 0, ...size });
    expect(await shown.getAttribute("src")).toBe(last);
    await viewer(phone).dblclick();
    await expect.poll(async () => (await shown.boundingBox())?.width).toBe(3 * size.width);
  }
  const back = await button(viewer(phone), "Back").boundingBox();
  expect(back?.x).toBeGreaterThanOrEqual(cutOut.left);
  await browser.send("Emulation.setSafeAreaInsetsOverride", { insets: {} });
  await page.setViewportSize(SIZES.usual);

  // After those clicks the browser's own scrolling hears the keys as well. From the fifth, four pages are drawn.
  await page.keyboard.press("ArrowLeft");
  await restOf(viewer(phone).locator("[aria-hidden=false]"));
  expect(await viewer(phone).getByTestId("viewerPage").count()).toBe(4);
}

/** Pulls the viewer away, and opens it again while it is still falling. */
async function openInFall(phone: Phone, opener: Locator): Promise<void> {
  await opener.evaluate((element: HTMLElement) =>
    addEventListener("pointerup", () => setTimeout(() => element.click()), { once: true }),
  );
  const finger = await putFingerOn(viewer(phone), { dy: 300 });
  await finger.lift();
  const shown = viewer(phone).locator("[aria-hidden=false] img");
  await expect.poll(async () => (await shown.boundingBox())?.y).toBe(0);
}

async function twoFriends() {
  const friends = await openFriends({
    probe: new URL("../probes/pictures.probe.ts", import.meta.url),
  });
  await openChat(friends.ada, "Ben");
  return friends;
}

test("a photo, a video and an album arrive, open, are passed on, and leave nothing when erased", async () => {
  const { ada, ben, bens } = await twoFriends();
  await ben.stop();
  const details = { ...PHOTO, text: "North light", allowDownload: true };
  await probeOf(ada).followUpload();
  const photo = await probeOf(ada).sendPictures(bens, ["teal"], details);
  await bubbleOf(ada, photo).getByRole("img", { name: "Sent" }).waitFor();
  await bubbleOf(ada, photo).getByTestId("uploadOverlay").waitFor({ state: "detached" });
  const said = await probeOf(ada).saidOfUpload();
  // A bubble that is drawn late says nothing of it.
  expect(said.filter((words) => words.includes("100%")).join()).toMatch(/^(Sending… 100%)?$/);
  await ben.start();
  await unlock(ben);

  // The picture's file is held up, and the picture then takes exactly the place that waited for it.
  ben.line.slowTo(20_000, 300);
  await openChat(ben, "Ada");
  await bubbleOf(ben, photo).getByTestId("tapToDownload").waitFor();
  const waiting = await bubbleOf(ben, photo).boundingBox();
  ben.line.slowTo(Number.POSITIVE_INFINITY, 0);
  await isDrawn(bubbleOf(ben, photo));
  expect((await bubbleOf(ben, photo).boundingBox())?.height).toBe(waiting?.height);

  const saving = ben.page.waitForEvent("download");
  await button(bubbleOf(ben, photo), "Save").click();
  // The notice shows for three seconds.
  await Promise.all([
    button(bubbleOf(ben, photo), "Saved").waitFor(),
    ben.tap("Save to this phone"),
  ]);
  expect((await saving).suggestedFilename()).toMatch(/\.jpg$/);

  await choose(ben, photo, "Reply");
  await write(ben, "Lovely");
  await isDrawn(messageRow(ada, "Lovely"));

  await react(ben, "North light", "Like");
  const chip = await restOf(bubbleOf(ada, photo).getByTestId("reactionOnMessage"));
  const marks = await restOf(bubbleOf(ada, photo).getByRole("img", { name: "Delivered" }));
  expect(marks.y + marks.height).toBeLessThanOrEqual(chip.y);

  await filesOn(ben).toContainEqual(expect.stringContaining("YarvoThumbs"));

  const video = await probeOf(ada).sendFiles(bens, [await readClip()], VIDEO);
  await isDrawn(bubbleOf(ben, video));
  expect(await button(bubbleOf(ben, video), "Save").count()).toBe(0);
  await button(bubbleOf(ben, video), "Play video").click();
  const player = viewer(ben).locator("video");
  await expect.poll(() => player.evaluate((it: HTMLVideoElement) => it.played.length)).toBe(1);
  await ben.page.keyboard.press("ArrowLeft");
  await button(viewer(ben), "Save").waitFor();
  expect(await player.count()).toBe(0);

  await eraseForEveryone(ada, photo);
  await player.waitFor();
  await eraseForEveryone(ada, video);
  await viewer(ben).waitFor({ state: "detached" });
  for (const phone of [ada, ben]) await filesOn(phone).toEqual([]);

  const colors = ["red", "gold", "green", "blue", "gray", "pink"];
  const album = await probeOf(ada).sendPictures(bens, colors, { type: EMsgTypes.multiImages });
  await bubbleOf(ben, album).getByText("+ 2").click();
  await expect.poll(() => viewer(ben).getByTestId("viewerPage").count()).toBe(5);
  const shown = viewer(ben).locator("[aria-hidden=false] img");
  const doubleTap = () => viewer(ben).dblclick();
  const shownWidth = () => expect.poll(async () => (await shown.boundingBox())?.width);
  await doubleTap();
  await shownWidth().toBe(3 * 390);
  await doubleTap();
  await shownWidth().toBe(390);
  await turnAround(ben);
  await openInFall(ben, bubbleOf(ben, album).getByText("+ 2"));
  await closeViewer(ben);
  await eraseForEveryone(ada, album);
  for (const phone of [ada, ben]) await filesOn(phone).toEqual([]);

  // A forwarded copy is a file of its own, which outlives the first.
  const passedOn = await probeOf(ada).sendPictures(bens, ["gold"], details);
  await button(bubbleOf(ben, passedOn), "Forward").click();
  const picker = ben.page.getByTestId("modal_ShareMediaModal");
  await picker.getByRole("button", { name: /Ada/ }).first().click();
  await button(picker, "Send").click();
  await ben.tap(/can be opened only once/);
  await button(ben.page.getByTestId("modal_ChatImageModal"), "Send").click();
  await isDrawn(
    messageRows(ada).filter({ has: ada.page.getByRole("group", { name: /^Ben: Photo/ }) }),
  );
  await eraseForEveryone(ada, passedOn);
  await bubbleOf(ben, passedOn).getByTestId("mediaBox").waitFor({ state: "detached" });
  await isDrawn(messageRows(ben).last());
});

test("a long caption can be read in the viewer, and goes with its controls", async () => {
  const probe = new URL("../probes/pictures.probe.ts", import.meta.url);
  const { ada, bens } = await openAda({ probe });
  await openChat(ada, "Ben");
  const text = "We walked along the whole bay. ".repeat(60);
  const video = { ...VIDEO, text };
  const created = await probeOf(ada).sendFiles(bens, [await readClip()], video);
  await button(bubbleOf(ada, created), "Play video").click();
  const caption = viewer(ada).locator("[aria-hidden=false]").getByTestId("viewerCaption");
  const controls = viewer(ada).getByRole("slider");
  const lower = async () => {
    const [words, bar] = [await restOf(caption), await restOf(controls)];
    return bar.y - words.y - words.height;
  };
  expect(await lower()).toBeGreaterThanOrEqual(0);
  // The second click of a double one is no tap on the picture, which would hide it all.
  const { x, y } = await restOf(caption.getByText("We walked"));
  await ada.page.mouse.dblclick(x + 50, y + 10);
  await button(caption, "See less").waitFor();
  expect(await lower()).toBeGreaterThanOrEqual(0);

  const scrolled = () => caption.evaluate((it) => it.scrollTop);
  await (await putFingerOn(caption, { dy: -80 })).lift();
  await expect.poll(scrolled).toBeGreaterThan(0);
  // Down again it scrolls too, and pulls no viewer away.
  await (await putFingerOn(caption, { dy: 300 })).lift();
  await expect.poll(scrolled).toBe(0);

  const opacity = () => expect.poll(() => caption.evaluate((it) => getComputedStyle(it).opacity));
  await opacity().toBe("1");
  await viewer(ada).click({ position: { x: 60, y: 200 } });
  await opacity().toBe("0");
  await viewer(ada).click({ position: { x: 60, y: 200 } });
  await opacity().toBe("1");

  // A pull that was given up costs the button no press.
  await (await putFingerOn(viewer(ada).locator("header"), { dy: 60 })).lift();
  await restOf(caption);
  await button(caption, "See less").click();
  await button(caption, "See more...").click();
});

test("the words of a disappearing photo follow an edit, and can be tapped away", async () => {
  const probe = new URL("../probes/pictures.probe.ts", import.meta.url);
  const { ada, bens } = await openAda({ probe });
  await openChat(ada, "Ben");
  const details = { ...PHOTO, text: "Until four", disappearsAfter: 3600 };
  const created = await probeOf(ada).sendPictures(bens, ["teal"], details);
  await button(bubbleOf(ada, created), "Photo").click();
  const caption = viewer(ada).getByTestId("viewerCaption");
  await caption.getByText("Until four").waitFor();
  await probeOf(ada).editCaption(bens, created, "Until five");
  await caption.getByText("Until five").waitFor();
  await viewer(ada).click({ position: { x: 60, y: 200 } });
  await expect.poll(() => caption.evaluate((it) => getComputedStyle(it).opacity)).toBe("0");
});

test("pictures chosen on the chat's media page are erased from both phones", async () => {
  const { ada, ben, bens } = await twoFriends();
  const details = { ...PHOTO, allowDownload: true };
  const [kept, erased] = [
    await probeOf(ada).sendPictures(bens, ["teal"], details),
    await probeOf(ada).sendPictures(bens, ["gold"], details),
  ];
  await openChat(ben, "Ada");
  for (const created of [kept, erased]) await isDrawn(bubbleOf(ben, created));

  await openProfile(ada);
  await ada.tap("Media");
  const page = frontScreen(ada, "chatMedia");
  // Whoever can't see them tells them apart by their times.
  const tiles = page.getByRole("button", { name: /^Photo · .+ \d\d:\d\d$/ });
  await expect.poll(() => tiles.count()).toBe(2);
  // An album is one message, and goes as a whole.
  await probeOf(ada).sendPictures(bens, ["red", "blue"], { type: EMsgTypes.multiImages });
  await expect.poll(() => tiles.count()).toBe(4);
  await tiles.first().click({ button: "right" });
  await ada.sees("Selected: 2");
  await button(page, "Erase").click();
  await ada.sees(/^Erase the selected photos and videos \(2\)/);
  await ada.tap("Erase for everyone");
  await expect.poll(() => tiles.count()).toBe(2);
  await tiles.first().click({ button: "right" });
  await probeOf(ada).holdRemovals();
  await button(page, "Erase").click();
  await ada.tap("Erase for everyone");
  await expect.poll(() => tiles.count()).toBe(1);
  await button(page, "Select").waitFor();
  await bubbleOf(ben, erased).getByText("erased").waitFor();
  await filesOn(ben).toHaveLength(2);
  await isDrawn(bubbleOf(ben, kept));
  await probeOf(ben).eraseUnderStill();
  await probeOf(ben).eraseUnderPlayer();
  await filesOn(ben).toHaveLength(2);
});

test("what is viewed once or disappears is gone from the reader's phone, also after a kill", async () => {
  const { ada, ben, bens } = await twoFriends();
  await openChat(ben, "Ada");
  const once = { ...PHOTO, viewOnce: true, allowDownload: true };

  const first = await probeOf(ada).sendPictures(bens, ["teal"], once);
  const card = button(bubbleOf(ben, first), /Tap to view once/);
  await card.click({ button: "right" });
  await overlay(ben).getByRole("menu").waitFor();
  expect(await overlay(ben).getByRole("menuitem", { name: "Forward" }).count()).toBe(0);
  expect(await ben.page.locator("img[src^='blob:']").and(overlay(ben).locator("img")).count()).toBe(
    0,
  );
  await ben.page.keyboard.press("Escape");
  // It closes by itself after five seconds.
  await Promise.all([isDrawn(viewer(ben)), card.click()]);
  expect(await button(viewer(ben), "Save").count()).toBe(0);
  await viewer(ben).waitFor({ state: "detached" });
  for (const phone of [ada, ben]) await bubbleOf(phone, first).getByText("Opened").waitFor();
  await filesOn(ben).toEqual([]);

  const second = await probeOf(ada).sendFiles(bens, [await readClip()], { ...once, ...VIDEO });
  await button(bubbleOf(ben, second), /Tap to view once/).click();
  await viewer(ben).locator("video").waitFor();
  await ben.kill();
  await ben.start();
  await unlock(ben);
  await openChat(ben, "Ada");
  for (const phone of [ada, ben]) await bubbleOf(phone, second).getByText("Opened").waitFor();
  await filesOn(ben).toEqual([]);

  // A photo's clock starts with its download, a video's when it is opened.
  const fading = { disappearsAfter: 6, text: "Door code" };
  const video = await probeOf(ada).sendFiles(bens, [await readClip()], { ...VIDEO, ...fading });
  const photo = await probeOf(ada).sendPictures(bens, ["teal"], { ...PHOTO, ...fading });
  await button(bubbleOf(ben, photo), /Tap to download/).waitFor();
  expect(await ben.page.getByText("Door code").count()).toBe(0);
  await button(bubbleOf(ben, video), /Tap to download/).click();
  await isDrawn(bubbleOf(ben, video));
  await whileClocksStand([ada, ben], async () => {
    await button(bubbleOf(ben, photo), /Tap to download/).click();
    await button(bubbleOf(ben, photo), "Photo").click();
    await isDrawn(viewer(ben));
  });
  await viewer(ben).waitFor({ state: "detached" });
  await bubbleOf(ada, photo).waitFor({ state: "detached" });
  expect(await ada.page.getByRole("timer").count()).toBe(0);

  await whileClocksStand([ada, ben], async () => {
    await button(bubbleOf(ben, video), "Play video").click();
    await viewer(ben).getByRole("timer").waitFor();
  });
  await viewer(ben).waitFor({ state: "detached" });
  await bubbleOf(ada, video).waitFor({ state: "detached" });
  await filesOn(ben).toEqual([]);

  // The video counts as opened, though this browser can't play it.
  const clip = await readClip("hevc.mp4");
  const unplayable = await probeOf(ada).sendFiles(bens, [clip], { ...VIDEO, ...fading });
  await button(bubbleOf(ben, unplayable), /Tap to download/).click();
  await button(bubbleOf(ben, unplayable), "Play video").click();
  await bubbleOf(ben, unplayable).waitFor({ state: "detached" });
  await filesOn(ben).toEqual([]);
});

test("what is viewed once waits for its reader while a call covers it", async () => {
  const { ada, ben, bens } = await twoFriends();
  await openChat(ben, "Ada");
  const once = { viewOnce: true, allowDownload: true };
  const photo = await probeOf(ada).sendPictures(bens, ["teal"], { ...PHOTO, ...once });
  const video = await probeOf(ada).sendFiles(bens, [await readClip()], { ...VIDEO, ...once });
  const opened = (created: string) => bubbleOf(ada, created).getByText("Opened");
  const shown = viewer(ben).locator("img, video");
  for (const created of [photo, video]) {
    await button(bubbleOf(ben, created), /Tap to view once/).waitFor();
    await probeOf(ben).openAsItRings(created);
    await shown.waitFor({ state: "attached" });
    await delay(1000);
    expect([await shown.isVisible(), await opened(created).count()]).toEqual([false, 0]);
    await probeOf(ben).stopRinging();

    await probeOf(ben).ringOnceSeen();
    await shown.waitFor({ state: "hidden" });
    // Longer than all of its time.
    if (created === photo) await delay(5500);
    await probeOf(ben).stopRinging();
    await shown.waitFor();
    await viewer(ben).waitFor({ state: "detached" });
    await opened(created).waitFor();
  }
  await filesOn(ben).toEqual([]);
});

test("a photo that has expired while its reader was away leaves its words", async () => {
  const { world, ada, ben, bens } = await twoFriends();
  await ben.stop();
  const photo = await probeOf(ada).sendPictures(bens, ["teal"], { ...PHOTO, text: "North light" });
  await bubbleOf(ada, photo).getByRole("img", { name: "Sent" }).waitFor();
  const { store, events } = world.server;
  store.db.run("UPDATE files SET createdAt = 0");
  await store.files.removeExpired(1, (awaited) => events.emit("filesExpired", awaited));
  await ben.start();
  await unlock(ben);
  await openChat(ben, "Ada");
  await bubbleOf(ben, photo).getByRole("button", { name: "Learn more" }).waitFor();
  await bubbleOf(ben, photo).getByText("North light").waitFor();
});

import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { SIZES } from "../harness/browser";
import type { Phone } from "../harness/phone";
import { unlock } from "../steps/accounts";
import {
  chatScreen,
  leaveChat,
  messageRow,
  messageRows,
  openChat,
  tapBanner,
  write,
} from "../steps/chats";
import { openFriends } from "../steps/friends";
import { putFingerOn } from "../steps/gestures";
import { hasRecorded } from "../steps/media";
import { attach, fixture, pick, sendFrom } from "../steps/picking";
import { isInSight } from "../steps/reading";

const probeOf = (phone: Phone) => phone.probe<typeof import("../probes/camera.probe")>();
const devicesOn = (phone: Phone) => expect.poll(() => probeOf(phone).devicesOn());
const shutter = ({ page }: Phone) => page.getByRole("button", { name: "Take photo" });
const livePicture = ({ page }: Phone) => page.getByTestId("livePicture").locator("video");

async function openCamera(phone: Phone): Promise<void> {
  await phone.tap("Attach");
  await phone.page.getByText("Camera", { exact: true }).click();
}

async function hold(phone: Phone): Promise<void> {
  await livePicture(phone).waitFor();
  await shutter(phone).hover();
  await phone.page.mouse.down();
  await hasRecorded(phone.page.getByRole("timer"));
}

/** Runs in the page. The made-up cameras show something green, and these phones stand upright. */
function look(photo: HTMLImageElement): { isUpright: boolean; isGreen: boolean } {
  const context = new OffscreenCanvas(1, 1).getContext("2d");
  context?.drawImage(photo, 0, 0, 1, 1);
  const [red = 0, green = 0] = context?.getImageData(0, 0, 1, 1).data ?? [];
  return { isUpright: photo.naturalHeight > 2 * photo.naturalWidth, isGreen: green > 2 * red };
}

async function pinch(phone: Phone): Promise<void> {
  const at = (pointerId: number, clientX: number) => ({ pointerId, clientX, clientY: 300 });
  await livePicture(phone).dispatchEvent("pointerdown", at(1, 100));
  await livePicture(phone).dispatchEvent("pointerdown", at(2, 200));
  await livePicture(phone).dispatchEvent("pointermove", at(2, 300));
}

async function recordNote(phone: Phone): Promise<void> {
  await phone.tap("Record");
  await hasRecorded(phone.page.getByRole("timer"));
  await phone.tap("Stop recording");
  await phone.page.getByRole("button", { name: "Delete video" }).waitFor();
}

const videos = (phone: Phone) =>
  messageRows(phone).filter({ has: phone.page.getByRole("button", { name: "Play video" }) });

/** Plays the video of a row in the viewer until it sounds, and resolves with its size. */
async function play(phone: Phone, row: Locator): Promise<number[]> {
  await row.getByRole("button", { name: "Play video" }).click();
  const viewer = phone.page.getByTestId("mediaViewer");
  const video = viewer.locator("video");
  const sound = () => video.evaluate((it) => Reflect.get(it, "webkitAudioDecodedByteCount"));
  await expect.poll(sound).toBeGreaterThan(0);
  const size = await video.evaluate((it: HTMLVideoElement) => [it.videoWidth, it.videoHeight]);
  await viewer.getByRole("button", { name: "Back", exact: true }).click();
  await viewer.waitFor({ state: "detached" });
  return size;
}

async function twoFriends() {
  const friends = await openFriends({
    probe: new URL("../probes/camera.probe.ts", import.meta.url),
  });
  await openChat(friends.ada, "Ben");
  await probeOf(friends.ada).watchCamera();
  return friends;
}

test("a photo, a video and a video note go from the camera to a friend", async () => {
  const { ada, ben, bens } = await twoFriends();
  await openChat(ben, "Ada");

  await openCamera(ada);
  await livePicture(ada).waitFor();
  for (const next of [1, 2]) {
    await ada.tap("Switch camera");
    await expect.poll(() => probeOf(ada).cameraInUse()).toBe(`fake_device_${next}`);
    await livePicture(ada).waitFor();
  }
  await pinch(ada);
  await ada.tap("Flash: off");
  await shutter(ada).click();
  await ada.tap(/can be opened only once/);
  await devicesOn(ada).toBe(0);
  const settings = [{ zoom: 2 }, { torch: true }, { torch: false }];
  expect(await probeOf(ada).settingsMade()).toEqual(settings);

  // More of them go through the camera again, and the caption stays.
  await ada.page.getByRole("textbox", { name: "Add a caption" }).fill("From the roof");
  await ada.tap("Add photos");
  await livePicture(ada).waitFor();
  // A hasty hand sends before the photo is made.
  await ada.page.getByTestId("cameraUI").evaluate((camera) => {
    for (const name of ["Take photo", "Use photos"]) {
      camera.querySelector<HTMLElement>(`[aria-label="${name}"]`)?.click();
    }
  });
  await sendFrom(ada, "ChatImageModal");
  const photo = messageRow(ben, "From the roof").locator("img").first();
  await expect.poll(() => photo.evaluate(look)).toEqual({ isUpright: true, isGreen: true });
  await expect.poll(() => messageRows(ben).locator("img").count()).toBeGreaterThan(1);

  await openCamera(ada);
  await hold(ada);
  // Another finger on the button neither ends the recording nor keeps it running.
  await (await putFingerOn(shutter(ada))).lift();
  expect(await ada.page.getByRole("timer").count()).toBe(1);
  await ada.page.mouse.up();
  expect(await ada.page.getByRole("timer").count()).toBe(0);
  const tower = "\u0301".repeat(50);
  await ada.page.getByRole("textbox", { name: "Add a caption" }).fill(`It moves${tower}`);
  await sendFrom(ada, "ChatVideoModal");
  expect(await play(ben, messageRow(ben, "It moves"))).toEqual([640, 360]);
  // A tower of accents in a caption doesn't cover other people's messages.
  const caption = messageRow(ben, "It moves").getByText("It moves");
  expect(await caption.evaluate((words) => getComputedStyle(words).overflow)).toBe("clip");

  await ben.stop();
  await ada.tap("Video note");
  await ada.page.setViewportSize(SIZES.onItsSide);
  const record = ada.page.getByRole("button", { name: "Record", exact: true });
  for (const part of [livePicture(ada), record]) {
    await expect.poll(() => isInSight(part)).toBe(true);
  }
  await ada.page.setViewportSize(SIZES.usual);
  await recordNote(ada);
  await devicesOn(ada).toBe(0);
  await ada.tap("Delete video");
  await recordNote(ada);
  // A note that waits to be sent outlasts a lock, and can still be recorded anew.
  await ada.hide();
  await ada.bringBack();
  await unlock(ada);
  // Nor does a slip of the back key take it.
  await ada.page.keyboard.press("Escape");
  await ada.tap("No");
  await ada.tap("Delete video");
  await recordNote(ada);
  // A person who puts the phone away after "Send" has sent the video.
  await ada.tap("Send");
  await ada.hide();
  await ada.bringBack();
  await unlock(ada);
  await expect.poll(() => videos(ada).count()).toBe(2);
  await probeOf(ada).leaveVideoMessage(bens);
  await recordNote(ada);
  await ada.tap("Send");
  await expect.poll(() => videos(ada).count()).toBe(3);
  await ben.start();
  await unlock(ben);
  await openChat(ben, "Ada");
  await expect.poll(() => videos(ben).count()).toBe(3);
  for (const row of (await videos(ben).all()).slice(1)) {
    expect(await play(ben, row)).toEqual([720, 720]);
  }
  await devicesOn(ada).toBe(0);
});

test("a video note waits over another chat that was tapped in a banner, and goes to its own", async () => {
  const { ada, ben, adas } = await twoFriends();
  await openChat(ben, "Ada");
  await leaveChat(ada);
  await probeOf(ada).openChatWith(adas);
  await chatScreen(ada).getByText("Note to self").waitFor();
  await ada.tap("Video note");
  await recordNote(ada);
  await Promise.all([tapBanner(ada), write(ben, "Look outside")]);
  await messageRow(ada, "Look outside").waitFor({ state: "attached" });
  await ada.page.keyboard.press("Escape");
  await ada.tap("No");
  await ada.tap("Send");
  await ada.page.getByRole("button", { name: "Delete video" }).waitFor({ state: "detached" });
  expect(await videos(ada).count()).toBe(0);
  await leaveChat(ada);
  await openChat(ada, "Note to self");
  await expect.poll(() => videos(ada).count()).toBe(1);
});

test("first videos are filmed and chosen without a line, and go and show once there is one", async () => {
  const { ada, ben } = await twoFriends();
  await openChat(ben, "Ada");
  await ada.cutNetwork();
  await openCamera(ada);
  await hold(ada);
  await ada.page.mouse.up();
  await sendFrom(ada, "ChatVideoModal");
  await ada.sees("can’t be shown yet");
  await attach(ada, "Videos", fixture("located.mp4"));
  await sendFrom(ada, "ChatVideoModal");

  await ada.restoreNetwork();
  for (const phone of [ada, ben]) await expect.poll(() => videos(phone).count()).toBe(2);
  // The one that is compressed sooner arrives first.
  const widths: (number | undefined)[] = [];
  for (const row of await videos(ben).all()) widths.push((await play(ben, row))[0]);
  expect(widths.toSorted()).toEqual([180, 640]);
});

test("whatever goes wrong is said, and leaves no camera on and no file", async () => {
  const { ada } = await twoFriends();
  const { page } = ada;
  for (const [name, words] of [
    ["NotAllowedError", "isn’t allowed to use the camera"],
    ["NotFoundError", "has no camera"],
    ["NotReadableError", "Close other apps that use it"],
  ] as const) {
    await probeOf(ada).failToOpen(name);
    await openCamera(ada);
    await ada.sees(words);
    await page.keyboard.press("Escape");
    await page.getByRole("alertdialog").waitFor({ state: "detached" });
  }
  await probeOf(ada).failToOpen("");

  await ada.tap("Video note");
  await ada.tap("Record");
  await page.getByRole("timer").waitFor();
  await probeOf(ada).unplugCamera();
  await ada.sees("The camera was disconnected.");
  await devicesOn(ada).toBe(0);
  await ada.tap("OK");

  await openCamera(ada);
  await pick(ada, () => ada.tap("Choose photos"), [fixture("sideways.jpg")]);
  await ada.tap(/can be opened only once/);
  await devicesOn(ada).toBe(0);
  await ada.tap("Remove photo");

  await openCamera(ada);
  await hold(ada);
  await ada.hide();
  await devicesOn(ada).toBe(0);
  await ada.bringBack();
  await page.mouse.up();
  await unlock(ada);
  await ada.sees("Your video wasn’t kept");
  await ada.tap("OK");
  expect(await page.getByTestId("cameraUI").count()).toBe(0);
  expect(await probeOf(ada).storedFiles()).toEqual([]);
});

/*
 * Drives the app through picking, previewing and sending photos and videos, and checks both what
 * reaches the friend and what stays in the sender's own media folder. The helpers above the tests
 * build, in memory, pictures and a video too large or too awkward to keep as fixtures. The first
 * test is one long story in one world: its counts of messages and files add up from step to step,
 * so a step that is put in or moved shifts the numbers after it. The later tests each begin with
 * friends of their own and look at the preview alone: under a lock, under double taps and after a
 * kill.
 */
import { randomBytes } from "node:crypto";
import { readFileSync } from "node:fs";
import { crc32, deflateSync } from "node:zlib";
import { eventually, openChatter, rowsOf, say } from "@testing/phones/chatting";
import { ALL_FORMATS, BufferSource, Input } from "mediabunny";
import { expect, test } from "vitest";
import { visualContentOf } from "@/wire/records/message";
import { openWorld, type Phone } from "../harness";
import { SIZES } from "../harness/browser";
import { register, unlock } from "../steps/accounts";
import { messageField, messageRow, messageRows, openChat } from "../steps/chats";
import { addFriend, openFriends } from "../steps/friends";
import { attach, fixture, mediaIn, pick, sendFrom } from "../steps/picking";
import { isInSight } from "../steps/reading";
import { leaveRoom, limitStorage } from "../steps/storage";

/** This photo is stored 320 by 240 with a red and a blue half. Upright, red is on top. Its notes name a place. */
const PHOTO = fixture("sideways.jpg");
/**
 * The listing of this folder is used in two ways: its length is counted, and its bytes are
 * searched and decoded.
 */
const MEDIA_FOLDER = "/documents/Yarvo";
/** Until then, an app that is hidden isn't left: the picker may have closed late. */
const PICKER_MAY_HIDE_MS = 1100;
/**
 * Waited between the last change to a caption and the kill, so that the words have had time to be
 * stored.
 */
const DRAFT_SAVED_MS = 1000;

/** Each row begins with a byte that says how it is packed: 0 for not at all. */
function greyPicture(side: number, depth: 1 | 8, rows: Buffer): Buffer {
  // The side and depth must fit the rows, as nothing here checks them. At depth 1, a row of 16,000
  // pixels takes 2,000 bytes and its leading byte makes 2,001; at depth 8, a row of 2,000 pixels
  // takes 2,001 bytes too.
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, depth, 0, 0, 0, 0]);
  header.writeUInt32BE(side, 0);
  header.writeUInt32BE(side, 4);
  // The order of these keys is the order in the file, and PNG wants IHDR first and IEND last.
  const chunks = { IHDR: header, IDAT: deflateSync(rows), IEND: Buffer.alloc(0) };
  const parts = Object.entries(chunks).flatMap(([type, data]) => {
    // The checksum covers the type and the data, while the length counts the data alone. An empty
    // IEND therefore has length 0 but still a checksum over its four letters.
    const named = Buffer.concat([Buffer.from(type), data]);
    const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)];
    length.writeUInt32BE(data.length);
    check.writeUInt32BE(crc32(named));
    return [length, named, check];
  });
  // As latin1 the first character stays the single byte 0x89. UTF-8 would make two bytes of it,
  // and no decoder would know the file as a PNG.
  return Buffer.concat([Buffer.from("\x89PNG\r\n\x1a\n", "latin1"), ...parts]);
}

/** 50 kB, which take a gigabyte to draw. */
const vastPicture = () => greyPicture(16_000, 1, Buffer.alloc(16_000 * 2001));

/** Noise, which takes megabytes however it is packed. */
function largePicture(): Buffer {
  // 2,000 rows of 2,001 bytes are 4,002,000 bytes, and deflate can't shrink random ones. That is
  // far more than the 200,000 bytes of room that the first test leaves later.
  const side = 2000;
  const row = () => Buffer.concat([Buffer.alloc(1), randomBytes(side)]);
  return greyPicture(side, 8, Buffer.concat(Array.from({ length: side }, row)));
}

/** Most of it is a box that players skip. */
function largeVideo() {
  // An MP4 box starts with its size, which counts these eight leading bytes too, and then its
  // four-letter type. The box is added after the clip's own bytes, so that no offset within the
  // clip moves.
  const filling = Buffer.alloc(4_000_000);
  filling.writeUInt32BE(filling.length);
  filling.write("free", 4);
  const buffer = Buffer.concat([readFileSync(fixture("located.mp4")), filling]);
  return { name: "large.mp4", mimeType: "video/mp4", buffer };
}

/**
 * Tells which half of the test photo lies at the bottom, by decoding the picture in the phone's
 * own browser. The bytes travel there as a plain array of numbers and are made into a blob again.
 */
function colourAtBottom(phone: Phone, picture: Buffer): Promise<string> {
  return phone.page.evaluate(
    async (bytes) => {
      const bitmap = await createImageBitmap(new Blob([new Uint8Array(bytes)]));
      const context = new OffscreenCanvas(1, 1).getContext("2d");
      // The canvas is one pixel large, so the picture is moved up until its last row falls on it.
      // With a height of 320 it is drawn at -319, and row 319 lands on row 0.
      context?.drawImage(bitmap, 0, 1 - bitmap.height);
      return (context?.getImageData(0, 0, 1, 1).data[0] ?? 0) > 128 ? "red" : "blue";
    },
    [...picture],
  );
}

test("photos and videos go from the picker to the friend, upright and without their place", async () => {
  const world = await openWorld();
  const ada = await world.phone("phone-a");
  const { page } = ada;
  const userNumber = await register(ada, "Ada");
  const ben = await openChatter(world.server, "Ben");
  // Ben's fields with Ada's number laid over his own. It stands for her as the second argument of
  // say and rowsOf.
  const adasAccount = { ...ben, userNumber };
  await ben.apiService.addFriend({ friendNumber: userNumber, friendName: "Ada" });
  await addFriend(ada, { name: "Ben", number: ben.userNumber }, { askBack: false });
  await say(ben, adasAccount, "Show me");
  await openChat(ada, "Ben");
  // Rows are sorted by their time of creation, because later steps take them by place: the first
  // and second photo, or the last video.
  const arrived = async (type: string) =>
    (await rowsOf(ben, adasAccount))
      .filter((row) => row.type === type)
      .sort((a, b) => a.created.localeCompare(b.created));
  // Reads the folder anew at each call. Later steps rely on its order, with the newest file last.
  const kept = () => mediaIn(ada, MEDIA_FOLDER);

  // The picker hides the app, which doesn't lock. The preview is left, and nothing stays.
  await ada.tap("Attach");
  // This is the action that pick runs to open the chooser. Besides the click it hides the app,
  // brings it back and touches a message before it returns.
  const leaveForPicker = async () => {
    await page.getByText("Photos", { exact: true }).click();
    await ada.hide();
    await ada.bringBack();
    // Photos from a phone's cloud take a while, and nobody sits still.
    await messageRows(ada).first().click();
  };
  await pick(ada, leaveForPicker, [PHOTO]);
  await ada.tap(/can be opened only once/);
  await ada.tap("Remove photo");
  // The folders below are looked at once, without polling, so the preview has to be gone first.
  await page.getByTestId("modal_ChatImageModal").waitFor({ state: "detached" });
  for (const folder of [MEDIA_FOLDER, "/cache", "/cache/pictures"]) {
    expect(await mediaIn(ada, folder)).toEqual([]);
  }

  // The refusal can't come from the size of the file, which is small. It is the drawn size that is
  // too much.
  const vast = { name: "vast.png", mimeType: "image/png", buffer: vastPicture() };
  await attach(ada, "Photos", vast);
  await ada.sees(/Couldn’t read that photo/);
  await ada.tap("OK");
  const photo = { name: "photo.jpg", mimeType: "image/jpeg", buffer: readFileSync(PHOTO) };
  // The unreadable picture stands between two good ones. Only it is refused, and the other two
  // stay in the preview, which is why two images arrive further down.
  await attach(ada, "Photos", [photo, vast, photo]);
  await ada.sees(/Couldn’t read that photo/);
  await ada.tap("OK");

  // The second of two photos is cropped to its upper part, and keeps its caption.
  const caption = page.getByRole("textbox", { name: "Add a caption" });
  // The spaces at both ends are there to be trimmed: the friend gets "The red part".
  await caption.fill(" The red part ");
  // On its side, with the keyboard open, a phone has little more room than the field needs.
  await page.setViewportSize({ ...SIZES.onItsSide, height: 190 });
  await expect.poll(() => isInSight(caption)).toBe(true);
  await page.setViewportSize(SIZES.usual);
  await ada.tap("Crop photo");
  // Escape closes the cropping alone. The preview below must still be there, since its crop button
  // is tapped again.
  await page.keyboard.press("Escape");
  await page.getByTestId("modal_ImageCropModal").waitFor({ state: "detached" });
  await ada.tap("Crop photo");
  // Dragging the lower right corner inwards keeps the upper left one where it is. The target is
  // given in page coordinates, which hold for the usual window size restored above.
  await page.locator(".ReactCrop__drag-handle.ord-se").hover();
  await page.mouse.down();
  await page.mouse.move(380, 300, { steps: 2 });
  await page.mouse.up();
  await ada.tap("Use Photo");
  await page.getByTestId("modal_ImageCropModal").waitFor({ state: "detached" });
  await ada.tap("Original quality");
  await sendFrom(ada, "ChatImageModal");

  await eventually(() => arrived("image")).toHaveLength(2);
  const [whole, cropped] = await arrived("image");
  // Stored as 320 by 240 and turned upright, the photo has to say 240 by 320.
  expect(whole?.imageMetaData).toMatchObject({ width: 240, height: 320 });
  // Red fills the upper 160 of 320 rows, so a crop from the top that is lower than 160 has no blue
  // left.
  expect(cropped?.imageMetaData.height).toBeLessThan(160);
  expect(visualContentOf(cropped?.content ?? "").text).toBe("The red part");
  const photos = await kept();
  expect(await Promise.all(photos.map((it) => colourAtBottom(ada, it)))).toEqual(["blue", "red"]);
  // The fixture itself must hold the notes, or their absence from the sent photos would prove
  // nothing.
  expect(readFileSync(PHOTO).includes("Exif")).toBe(true);
  expect(photos.some((photo) => photo.includes("Exif"))).toBe(false);

  // This browser can't decode HEVC: the video is sent as it is, and not as sound alone.
  const clips = Object.entries({ avc: fixture("located.mp4"), hevc: fixture("hevc.mp4") });
  // The index doubles as the number of videos sent before: 0 and then 1, so that one and then two
  // are expected.
  for (const [sent, [codec, path]] of clips.entries()) {
    await attach(ada, "Videos", [path]);
    await sendFrom(ada, "ChatVideoModal");
    await eventually(() => arrived("video")).toHaveLength(sent + 1);
    const video = (await kept()).at(-1) ?? Buffer.of();
    const input = new Input({ source: new BufferSource(video), formats: ALL_FORMATS });
    const tracks = await input.getTracks();
    // Both tracks are checked by codec and in order. A conversion that dropped the picture would
    // leave "aac" alone.
    expect(await Promise.all(tracks.map((track) => track.getCodec()))).toEqual([codec, "aac"]);
    expect(await (await input.getPrimaryVideoTrack())?.getDisplayHeight()).toBe(320);
    expect([readFileSync(path), video].map((it) => it.includes("loci"))).toEqual([true, false]);
  }
  // Two photos and two videos. The refused picture and the removed photo have added nothing.
  expect(await kept()).toHaveLength(4);

  await attach(ada, "Videos", [PHOTO]);
  await ada.sees("Couldn’t read that video");
  await ada.tap("OK");

  // Ten at once and one more from within the preview make eleven. They go as a single message but
  // are kept as eleven files, so four become fifteen.
  await attach(ada, "Photos", Array(10).fill(PHOTO));
  await pick(ada, () => ada.tap("Add photos"), [PHOTO]);
  await page.getByRole("button", { name: "Photo 11 of 11" }).waitFor();
  await sendFrom(ada, "ChatImageModal");
  await eventually(() => arrived("multiImages")).toHaveLength(1);
  expect(await kept()).toHaveLength(15);

  // Without a connection a photo waits as a text does, and then goes by itself.
  await ada.cutNetwork();
  await attach(ada, "Photos", PHOTO);
  // A keyboard's letters find the caption, and its Enter sends.
  const preview = page.getByTestId("modal_ChatImageModal");
  // The test focuses nothing itself, so the preview has to be ready before the first letter is
  // typed, or letters could go elsewhere.
  await preview.getByRole("button", { name: "Send", exact: true }).waitFor();
  await page.keyboard.type("Later");
  await expect.poll(() => caption.inputValue()).toBe("Later");
  await page.keyboard.press("Enter");
  await preview.waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Waiting for a connection" }).waitFor();
  await ada.restoreNetwork();
  // The third single image: the eleven above arrived under a type of their own and don't count
  // here.
  await eventually(() => arrived("image")).toHaveLength(3);

  // Photos that find no room stay in their preview, with their caption, for another try.
  const large = { name: "large.png", mimeType: "image/png", buffer: largePicture() };
  // The last number in each row is the total expected after sending: three images were there and
  // become four, two videos become three.
  for (const [entry, file, modal, type, sent] of [
    ["Photos", large, "ChatImageModal", "image", 4],
    ["Videos", largeVideo(), "ChatVideoModal", "video", 3],
  ] as const) {
    await attach(ada, entry, file);
    await caption.fill("Snow");
    // The room is taken only after the file is in the preview, so that it is the sending that
    // fails and not the picking.
    await leaveRoom(ada, 200_000);
    await ada.tap("Send");
    await ada.sees(/no room for this file on your phone/);
    await ada.tap("OK");
    // Called without a size, after which the same preview can be sent.
    await limitStorage(ada);
    // Even two quick clicks send the file only once.
    await page.getByTestId(`modal_${modal}`).getByRole("button", { name: "Send" }).dblclick();
    await eventually(() => arrived(type)).toHaveLength(sent);
    expect(visualContentOf((await arrived(type)).at(-1)?.content ?? "").text).toBe("Snow");
  }

  // After a kill, an interrupted upload doesn't seem to go on while there is no connection.
  ada.line.slowTo(2000);
  await attach(ada, "Photos", PHOTO);
  await sendFrom(ada, "ChatImageModal");
  await ada.kill();
  // The connection is cut before the app starts again, so the interrupted upload has no chance to
  // finish before the waiting sign is looked for.
  await ada.cutNetwork();
  await ada.start();
  await unlock(ada);
  await openChat(ada, "Ben");
  await ada.page.getByRole("button", { name: "Waiting for a connection" }).waitFor();
  // The speed limit goes before the connection returns, so that the rest of the upload isn't held
  // up by it.
  ada.line.slowTo(Number.POSITIVE_INFINITY);
  await ada.restoreNetwork();
  await eventually(() => arrived("image")).toHaveLength(5);
});

test("photos that are being prepared outlast a lock with their words", async () => {
  const { ada, ben } = await openFriends();
  await openChat(ada, "Ben");
  await attach(ada, "Photos", PHOTO);
  const caption = ada.page.getByRole("textbox", { name: "Add a caption" });
  await caption.fill("The bay, as promised");
  // A shorter stay would be taken for the picker's own hiding, and the app wouldn't lock.
  await ada.page.waitForTimeout(PICKER_MAY_HIDE_MS);
  await ada.hide();
  await ada.bringBack();
  // The caption must have left the page before the unlocking. Otherwise the check after it could
  // pass on a preview that had never been locked away.
  await expect.poll(() => caption.count()).toBe(0);
  await unlock(ada);
  expect(await caption.inputValue()).toBe("The bay, as promised");

  await openChat(ben, "Ada");
  await sendFrom(ada, "ChatImageModal");
  await messageRow(ben, "The bay, as promised").waitFor();
});

test("a double tap takes one photo away, and leaves view once on", async () => {
  const { ada } = await openFriends();
  const { page } = ada;
  await openChat(ada, "Ben");
  await attach(ada, "Photos", [PHOTO, PHOTO, PHOTO]);
  await page.getByRole("button", { name: "Photo 3 of 3" }).waitFor();
  // If both clicks counted, two of the three photos would go and "Photo 2 of 2" would not stay.
  await page.getByRole("button", { name: "Remove photo" }).dblclick();
  await page.getByRole("button", { name: "Photo 2 of 2" }).waitFor();

  const badge = page.getByRole("button", { name: "View once", exact: true });
  // Each call starts a new poll, which runs once a matcher such as toBe is put behind it.
  const isOn = () => expect.poll(() => badge.getAttribute("aria-pressed"));
  // The first time explains it.
  await ada.tap("Disappearing message");
  await page.getByRole("menuitemradio", { name: "View once" }).click();
  await ada.tap("Done");
  await ada.tap("Disappearing message");
  await page.getByRole("menuitemradio", { name: "Off" }).click();
  await isOn().toBe("false");
  // The badge is off before this, so a plain switch would be off again after two clicks. It has to
  // end as on, with a single notice.
  await badge.dblclick();
  await isOn().toBe("true");
  const notice = page.getByText("Set to view once");
  expect(await notice.count()).toBe(1);
  // Letting the friend save contradicts view once, so the one switches the other off and takes its
  // notice along.
  await page.getByRole("switch", { name: "Let Ben save this" }).click();
  await isOn().toBe("false");
  expect(await notice.count()).toBe(0);
});

test("the words under photos that a killed app had ready are in the chat's field", async () => {
  const { ada } = await openFriends();
  await openChat(ada, "Ben");
  await attach(ada, "Photos", PHOTO);
  const hint = /can be opened only once/;
  await ada.sees(hint);
  await ada.page.getByRole("textbox", { name: "Add a caption" }).fill("The bay, as promised");
  await ada.noLongerSees(hint);
  await ada.page.waitForTimeout(DRAFT_SAVED_MS);
  await ada.kill();
  await ada.start();
  await unlock(ada);
  await openChat(ada, "Ben");
  // The words are looked for in the chat's own field, not in a preview that has come back.
  await expect.poll(() => messageField(ada).textContent()).toBe("The bay, as promised");
});

/*
 * Tries out the phone's own abilities in a real browser, without the app: the back key, the
 * fingerprint reader, and the handling of pictures, videos and sounds. Each test gets a fresh
 * world from startPhone and calls the probe module inside the page, passing files as plain arrays
 * of bytes and checking the sizes, texts or lengths that come back.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { BLANK_PATH, openWorld } from "../harness";
import type * as DeviceProbe from "../probes/device.probe";
import { giveFingerprintReader } from "../steps/fingerprint";
import { fixture } from "../steps/picking";

async function startPhone() {
  const world = await openWorld({
    app: false,
    probe: new URL("../probes/device.probe.ts", import.meta.url),
  });
  // The blank page stays in the history beneath the probe's page, which gives the last press of
  // the back key somewhere to go.
  const phone = await world.phone("phone-a", { path: BLANK_PATH });
  await phone.open();
  const device = phone.probe<typeof DeviceProbe>();
  await device.start();
  return { phone, device };
}

test("the back key and Escape close what is on top, and only then leave the app", async () => {
  const { phone, device } = await startPhone();
  const { page } = phone;
  // The timer lets evaluate return before the page moves. Going back directly could tear down the
  // page while the call still waits for its answer.
  const pressBack = () => page.evaluate(() => void setTimeout(() => history.back()));
  await device.stackScreens(["list", "chat", "picture"]);

  await pressBack();
  await expect.poll(() => page.title()).toBe("[list,chat]");
  await page.keyboard.press("Escape");
  await expect.poll(() => page.title()).toBe("[list]");
  await pressBack();
  await expect.poll(() => page.title()).toBe("[]");
  await pressBack();
  await page.waitForURL(phone.origin + BLANK_PATH);
});

test("the owner is let in only when the phone recognises them", async () => {
  const { phone, device } = await startPhone();
  expect(await device.authenticate()).toBe("error");

  const { session, authenticatorId } = await giveFingerprintReader(phone);
  expect([await device.authenticate(), await device.authenticate()]).toEqual(["ok", "ok"]);
  // The reader still answers, but without the mark that it has verified the user. An answer alone
  // must not count as recognition.
  await session.send("WebAuthn.setResponseOverrideBits", { authenticatorId, isBadUV: true });
  expect(await device.authenticate()).toBe("error");
});

test("pictures shrink to fit or to fill, and never grow", async () => {
  const { device } = await startPhone();
  const box = { width: 75, height: 75, quality: 80 };
  // To fit, the longer side decides: 300 to 75 is a quarter, so 100 becomes 25. To fill, the
  // result is the whole box, and what juts out is cut off.
  expect(await device.resize(300, 100, box)).toEqual([75, 25]);
  expect(await device.resize(300, 100, { ...box, fit: "cover" })).toEqual([75, 75]);
  expect(await device.resize(60, 30, box)).toEqual([60, 30]);
  // Filling the box would mean enlarging, so only the shape is taken over: a square as wide as the
  // short side, 30.
  expect(await device.resize(60, 30, { ...box, fit: "cover" })).toEqual([30, 30]);
  const legible = { ...box, fit: "legible" } as const;
  // Half of 75 is 37.5, which is rounded up.
  expect(await device.resize(200, 100, legible)).toEqual([75, 38]);
  // A long screenshot has as many pixels as a square photo, up to four times the length.
  expect(await device.resize(100, 900, legible)).toEqual([25, 224]);
  // Here the length limit decides, 4 × 75 = 300, and the height follows: 100 × 300 / 9000 is about
  // 3. The screenshot above is bound by its pixels instead: 25 × 224 = 5600, just under 75 × 75 =
  // 5625.
  expect(await device.resize(9000, 100, legible)).toEqual([300, 3]);

  const photo = [...readFileSync(fixture("sideways.jpg"))];
  expect(await device.shrinkPhoto(photo, box)).toEqual([56, 75, "red", "blue"]);
});

test("a video is compressed upright, and never into sound alone", async () => {
  const { device } = await startPhone();
  const compress = (name: string) => device.compress([...readFileSync(fixture(name))], 160);
  const size = { width: 90, height: 160 };
  expect(await compress("located.mp4")).toMatchObject({ failure: "ok", facts: size, still: size });
  const began = performance.now();
  expect(await compress("hevc.mp4")).toEqual({
    failure: expect.stringMatching(/video would be lost/),
    facts: false,
  });
  // Every other video waits for its still until this one has failed.
  expect(performance.now() - began).toBeLessThan(15_000);

  const clip = [...readFileSync(fixture("clip.mp4"))];
  // Four times 255 is an opaque white pixel, which is what a still taken before the first picture
  // would show.
  expect(await device.stillOfLatePlayer(clip)).not.toEqual([255, 255, 255, 255]);
  // Cut off before it got here, it goes as far as it plays.
  expect(await device.lengthOfVideo(clip.slice(0, 2000))).toBe(1000);
  expect(await device.lengthOfVideo(clip.slice(0, 1100))).toMatch(/Nothing is left/);
});

/** Two and a half silent seconds, with the name of whoever has recorded them in front. */
function taggedMp3(name: string): Buffer {
  // The sizes in the tag must be exact, or a reader would look for the sound in the wrong place.
  // The artist's size counts the name and one byte for its encoding, 13 for "Ada Lovelace"; with
  // its ten bytes of header that makes 23 for the whole tag. Each size is written as one
  // character, so this works only while the tag stays below 128 bytes.
  const frame = Buffer.alloc(417);
  frame.writeUInt32BE(0xfffb90c4);
  const artist = Buffer.from(`TPE1\0\0\0${String.fromCharCode(name.length + 1)}\0\0\0${name}`);
  const tags = Buffer.from(`ID3\x03\0\0\0\0\0${String.fromCharCode(artist.length)}`);
  return Buffer.concat([tags, artist, ...Array<Buffer>(100).fill(frame)]);
}

test("a sound of any kind plays as long without its tags", async () => {
  const { device } = await startPhone();
  const name = "Ada Lovelace";
  const sounds: [file: Buffer, tag: string, seconds: number][] = [
    [taggedMp3(name), name, 2.6],
    [readFileSync(fixture("located.mp4")), "loci", 1],
  ];
  // A voice note that was saved to the phone is called an M4A, and may be any of these.
  for (const kind of ["WAV", "OGG", "WebM"] as const) {
    sounds.push([Buffer.from(await device.recordingOf(name, kind)), name, 1]);
  }
  for (const [file, tag, seconds] of sounds) {
    // Without this, a sound that never had the tag would pass the check below.
    expect(file.includes(tag)).toBe(true);
    const stored = await device.storedWithoutTags([...file]);
    expect(stored.text).not.toContain(tag);
    expect(stored.text.length, "not encoded anew").toBeLessThan(1.1 * file.length);
    expect(stored.seconds).toBeCloseTo(seconds, 1);
  }
});

test("a browser that lacks something is told what", async () => {
  const { phone, device } = await startPhone();
  expect(await device.missingCapabilities()).toEqual([]);
  // The property sits on the prototype, so deleting it from navigator itself would change nothing.
  await phone.page.evaluate(() => Reflect.deleteProperty(Navigator.prototype, "locks"));
  expect(await device.missingCapabilities()).toEqual(["locks between tabs (Web Locks)"]);
});

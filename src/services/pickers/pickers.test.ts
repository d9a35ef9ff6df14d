/*
 * Drives the photo, video and document pickers against an in-memory device under fake timers, and
 * checks both what a pick resolves with and what the person is told. A test scripts the device's
 * answers, or replaces one of its methods, before it calls a picker. The account, the call and the
 * messages on screen are state shared between tests, so whatever a test changes there has to be
 * put back.
 */
import { watchOutputs } from "@testing/outputs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { alertRequests, alertService, toastRequest } from "@/core/alerts";
import { EListners } from "@/core/channels";
import { globalState } from "@/core/globalState";
import { MEGABYTE } from "@/core/helpers/files";
import { callState } from "@/core/state/calls";
import { installDevice } from "@/device";
import { UnreadableMediaError } from "@/device/errors";
import { createMemoryDevice, type MemoryDevice } from "@/device/memory";
import { chooseFiles } from "./choose";
import { openDocumentDirectory } from "./documents";
import { browseImages, browseMultipleImages } from "./photos";
import { browseVideosFromGallery } from "./videos";

let phone: MemoryDevice;
beforeEach(() => {
  phone = createMemoryDevice();
  installDevice(phone);
  vi.useFakeTimers();
});
afterEach(() => {
  // Pending timers run while they are still fake. Going back to real ones first would discard
  // them, and whatever they were to reset would carry over into the next test.
  vi.runAllTimers();
  vi.useRealTimers();
  alertService.dismissAll();
  callState.set({ answerdCall: false });
});

/**
 * Only the reported size is overridden: a file of 100 MB still holds one byte, and one of size 0
 * isn't really empty.
 */
const fileOf = (name: string, size = 1) =>
  Object.defineProperty(new File(["x"], name), "size", { value: size });

/**
 * Moves the clock by 100 ms first, so that a message behind a short timer counts as well. An alert
 * wins over a toast, and undefined means that nothing was said.
 */
function told(): string | undefined {
  vi.advanceTimersByTime(100);
  return alertRequests.get()[0]?.message ?? toastRequest.get()?.title;
}

test("the app is exempt from the lock while a picker is open, and not for long after", async () => {
  // This pick ends before the next begins, so anything it has left on a timer falls due during the
  // second one and must not end that one's exemption.
  await chooseFiles({ accept: [] });
  let fail = (_error: Error) => {};
  phone.pickers.choose = () =>
    new Promise((_, reject) => {
      fail = reject;
    });
  const choosing = chooseFiles({ accept: [] });
  vi.advanceTimersByTime(60_000);
  expect(globalState.isBrowsingGallery).toBe(true);

  fail(new DOMException("No tap", "NotAllowedError"));
  expect(await choosing).toEqual([]);
  vi.advanceTimersByTime(1000);
  expect(globalState).toMatchObject({ isBrowsingGallery: false, isForcedBrowsingGallery: false });
});

test("what is picked once the account has gone isn't taken for the next one", async () => {
  phone.pickers.choose = async () => {
    globalState.currentUser = "222222222";
    return [fileOf("a.jpg")];
  };
  globalState.currentUser = "111111111";
  // Asked for by 111111111 but answered under 222222222, so the file is dropped. The second call
  // starts and ends under 222222222 and keeps it.
  expect(await chooseFiles({ accept: [] })).toEqual([]);
  expect(await chooseFiles({ accept: [] })).toHaveLength(1);
  globalState.currentUser = null;
});

// The limits are inclusive: 5 MB of text passes and one byte more doesn't. Case is ignored, and
// the last extension decides, so "a.pdf.html" counts as html.
test.each([
  ["NOTES.TXT", 5 * MEGABYTE, undefined],
  ["../../a.pdf", 50 * MEGABYTE, undefined],
  ["notes.txt", 5 * MEGABYTE + 1, /5 MB at most/],
  ["a.pdf", 50 * MEGABYTE + 1, /50 MB at most/],
  ["a.pdf.html", 1, /kind of file/],
  ["", 1, /kind of file/],
  ["a.pdf", 0, /empty/],
])("the document %j of %i bytes", async (name, size, refusal) => {
  const [file, fileType] = [fileOf(name, size), name.slice(-4).toLowerCase()];
  phone.answers.pickedFiles = [file];
  const picked = await openDocumentDirectory();
  expect(told()).toEqual(refusal && expect.stringMatching(refusal));
  expect(picked).toEqual(refusal ? undefined : { file, fileName: name, fileType });
  expect(await phone.files.list("/cache")).toEqual([]);
});

test.each<[string, () => Promise<unknown>, () => File[], RegExp]>([
  ["eleven photos", browseMultipleImages, () => Array(11).fill(fileOf("a.jpg")), /up to 10/],
  ["an unreadable photo", browseMultipleImages, () => [fileOf("a.heic")], /read that photo/],
  ["an unreadable video", browseVideosFromGallery, () => [fileOf("a.avi")], /read that video/],
  ["a huge video", browseVideosFromGallery, () => [fileOf("a", 100 * MEGABYTE + 1)], /100 MB/],
])("%s: refused in words", async (_, pick, files, words) => {
  phone.answers.pickedFiles = files();
  // Decoding fails in each row, yet the huge video must be refused for its size: `readVideo`
  // compares that before it asks for the facts.
  phone.answers.undecodable = ["scale", "getVideoMetaData"];
  expect(await pick()).toBeUndefined();
  expect(told()).toMatch(words);
});

test("a photo that can't be read is said, and costs none of the others", async () => {
  const [good, bad] = [fileOf("a.jpg"), fileOf("b.heic")];
  phone.answers.pickedFiles = [good, bad, good];
  const { scale } = phone.pictures;
  phone.pictures.scale = async (file, options) => {
    if (file === bad) throw new UnreadableMediaError("heic");
    return scale(file, options);
  };
  const photos = await browseMultipleImages();
  // The same file was picked twice and comes back twice, so neither the failure between them nor
  // the repetition loses a photo.
  expect(photos?.map(({ original }) => original)).toEqual([good, good]);
  expect(told()).toMatch(/read that photo/);
});

test.each<[string, () => Promise<unknown>]>([
  ["a video", browseVideosFromGallery],
  ["photos", browseMultipleImages],
  ["a photo", browseImages],
])("who picks %s on a slow line can go on without", async (_, pick) => {
  const [readable, unreadable] = [fileOf("a"), fileOf("b")];
  phone.answers.pickedFiles = [readable, unreadable];
  const { scale } = phone.pictures;
  let arrive = () => {};
  const late = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  // The video's facts never come, and pictures wait for `arrive`, so cancelling is the only way
  // on.
  phone.videos.getVideoMetaData = () => new Promise(() => {});
  phone.pictures.scale = async (file, options) => {
    await late;
    if (file === unreadable) throw new UnreadableMediaError("b");
    return scale(file, options);
  };
  const { heardOn } = await watchOutputs();
  const spinner = heardOn(EListners.spinnerListner);

  const picking = pick();
  await vi.waitFor(() => expect(spinner).toHaveLength(1));
  const [request] = spinner;
  if (typeof request === "object") request.onCancel?.();
  expect(await picking).toBeUndefined();
  expect(spinner.at(-1)).toBe(false);
  arrive();
  // Lets the late results settle. One of them is an error, which must stay unsaid after the
  // cancel.
  await vi.advanceTimersByTimeAsync(0);
  expect(told()).toBeUndefined();
});

test("during a call no video is picked", async () => {
  callState.set({ answerdCall: true });
  expect(await browseVideosFromGallery()).toBeUndefined();
  expect(told()).toMatch(/call/);
  // The refusal comes before the device is asked for anything, so no picker has opened.
  expect(phone.acts).toEqual([]);
});

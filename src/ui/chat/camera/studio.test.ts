/*
 * Runs the studio against an in-memory device and checks when its camera is on, which recordings
 * become clips and what the person is told. `open` registers a studio for cleanup, and `record`
 * builds on it by waiting for the camera before it starts recording. The clips, the mock and the
 * app's own stores are shared by the tests, so they are emptied after each one. Opening and
 * stopping are asynchronous, which is why many expectations poll.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { alertRequests, alertService, toastRequest } from "@/core/alerts";
import { setPinLockShown } from "@/core/appLock";
import { callState } from "@/core/state/calls";
import { installDevice } from "@/device";
import { createMemoryDevice, type MemoryDevice } from "@/device/memory";
import type { Video } from "@/services/pickers/videos";
import { openStudio, type Studio } from "./studio";

let phone: MemoryDevice;
const clips: string[] = [];
const onGone = vi.fn();
const studios: ReturnType<typeof openStudio>[] = [];

beforeEach(() => {
  phone = createMemoryDevice();
  installDevice(phone);
});
afterEach(() => {
  // Studios go first: they listen to the lock and to the call state, so an open one could start
  // its camera again when these are reset below.
  for (const studio of studios.splice(0)) studio.close();
  setPinLockShown(false);
  callState.set({ answerdCall: false, isCallLayerVisible: false });
  alertService.dismissAll();
  clips.length = 0;
  onGone.mockClear();
});

function open() {
  // A clip is noted by its file's text, so it shows up in `clips` only a little after `onClip` was
  // called.
  const onClip = async ({ file }: Video) => void clips.push(await file.text());
  const studio = openStudio({ side: "back", shortSide: 720 }, { onClip, onGone });
  studios.push(studio);
  return studio;
}

const alerts = () => alertRequests.get().map(({ message }) => message);
/**
 * Counts the cameras opened minus those closed: with two openings and two "off" among four acts, 2
 * * 2 - 4 = 0.
 */
const camerasOn = () => {
  const switched = phone.acts.filter(([what]) => what === "camera");
  return switched.filter(([, to]) => to !== "off").length * 2 - switched.length;
};

async function record(ms: number) {
  const studio = open();
  await expect.poll(() => studio.get().camera).toBeDefined();
  // Set before recording starts, so a test gets its length without waiting that long.
  phone.answers.recordedMs = ms;
  studio.record();
  expect(studio.get().phase).toBe("recording");
  return studio;
}

test("a camera that opens too late goes off again", async () => {
  const studio = open();
  // The first camera is still opening, so this asks for a second one. Closing then makes both too
  // late, and each has to be switched off as it arrives: four acts in all.
  studio.flip();
  studio.close();
  await expect.poll(() => phone.acts.length).toBe(4);
  expect(camerasOn()).toBe(0);
  expect(onGone).not.toHaveBeenCalled();
});

test.each([
  ["refused", /isn’t allowed/],
  ["missing", /no camera/],
  ["busy", /Close other apps/],
] as const)("a camera that is %s is said", async (reason, words) => {
  phone.answers.camera = reason;
  open();
  await expect.poll(() => alerts()[0]).toMatch(words);
  expect(onGone).toHaveBeenCalledOnce();
});

// The lower limit is inclusive: 2000 ms is enough, 1900 is not. In the third case the length is
// fine but the file can't be described, so the toast speaks of a failure and not of the length.
test.each([
  [1900, [], [], /too short/],
  [2000, [], ["clip"], undefined],
  [2000, ["getVideoMetaData" as const], [], /failed/],
])("after %i ms, unable to %j, a recording gives %j", async (ms, undecodable, expected, words) => {
  phone.answers.undecodable = undecodable;
  const studio = await record(ms);
  await studio.finish();
  await expect.poll(() => clips).toEqual(expected);
  if (words) expect(toastRequest.get()?.title).toMatch(words);
  expect(studio.get()).toMatchObject({ phase: "ready", seconds: 0 });
});

test.each([
  ["turned round", (studio: Studio) => studio.flip()],
  ["unplugged", () => phone.unplugCamera()],
])("a camera that is %s right after a recording leaves that whole", async (_, change) => {
  const studio = await record(5000);
  // Not awaited, so that the change falls into the "stopping" phase. There `flip` does nothing,
  // and a lost camera waits for the clip under way instead of leaving.
  void studio.finish();
  change(studio);
  await expect.poll(() => clips).toEqual(["clip"]);
  expect(onGone).not.toHaveBeenCalled();
});

test("after thirty seconds a recording stops by itself", async () => {
  // 30 000 ms make 30 full seconds, so the first periodic report already calls `finish`.
  await record(30_000);
  await expect.poll(() => clips).toEqual(["clip"]);
});

test("whoever leaves the app while recording learns on return that nothing was kept", async () => {
  const studio = await record(5000);
  phone.setAppState("background");
  expect(camerasOn()).toBe(0);
  phone.setAppState("active");
  await expect.poll(alerts).toEqual([expect.stringMatching(/wasn’t kept/)]);
  await expect.poll(() => studio.get().camera).toBeDefined();

  alertService.dismissAll();
  studio.record();
  setPinLockShown(true);
  // The lock ends the studio for good, whereas the background before it only paused the camera;
  // hence a single `onGone`. The alert is held back until the lock has gone.
  expect([camerasOn(), onGone.mock.calls.length, alerts()]).toEqual([0, 1, []]);
  setPinLockShown(false);
  await expect.poll(alerts).toHaveLength(1);
  expect(clips).toEqual([]);
});

test.each([
  [5000, ["clip"], []],
  [1900, [], ["The camera was disconnected."]],
])("of %i ms, a camera that is unplugged or forbidden leaves %j", async (ms, kept, words) => {
  await record(ms);
  phone.unplugCamera();
  await expect.poll(() => [clips, alerts()]).toEqual([kept, words]);
  // `words.length` doubles as the expected number of `onGone` calls: a kept clip gives 0, a lost
  // camera with nothing kept gives 1.
  expect(onGone).toHaveBeenCalledTimes(words.length);
});

test("a call keeps what was recorded, and takes the microphone", async () => {
  const studio = await record(5000);
  callState.set({ answerdCall: true });
  // The camera is opened anew without sound once the recording has been finished, so the clip
  // isn't cut off by the switch.
  await expect.poll(() => studio.get().camera?.hasSound).toBe(false);
  await expect.poll(() => clips).toEqual(["clip"]);
  studio.record();
  expect(studio.get().phase).toBe("ready");
  expect(toastRequest.get()?.title).toMatch(/during a call/);

  // The call's own window switches the camera off entirely, while a call without it takes the
  // sound alone.
  callState.set({ isCallLayerVisible: true });
  await expect.poll(camerasOn).toBe(0);
  callState.set({ isCallLayerVisible: false, answerdCall: false });
  await expect.poll(() => studio.get().camera?.hasSound).toBe(true);
});

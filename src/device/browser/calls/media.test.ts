/*
 * Takes `openMedia` through the loss and return of a microphone, with event targets in place of
 * the track, the devices, the permission and the page. `getUserMedia` gives one stream and then
 * refuses, so a retry shows as one more call. Later it gives a second microphone, and at the end
 * the media are stopped while a request is still open.
 */
import { setImmediate as nextRound } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { onMediaLost, openMedia } from "./media";

function microphone() {
  const track = Object.assign(new EventTarget(), { kind: "audio", enabled: true, stop: vi.fn() });
  return { track, stream: { getTracks: () => [track], getAudioTracks: () => [track] } };
}

test("a microphone that is forbidden or taken in a call is said once, and back as soon as it can be had", async () => {
  const [first, second] = [microphone(), microphone()];
  const tracks = new Set<unknown>([first.track]);
  const own = {
    ...first.stream,
    // Reads the set anew at each call, so that the swap made by `renew` shows in `tracks`.
    getTracks: () => [...tracks],
    removeTrack: (track: unknown) => tracks.delete(track),
    addTrack: (track: unknown) => tracks.add(track),
  };
  const permission = new EventTarget();
  const getUserMedia = vi.fn().mockResolvedValueOnce(own).mockRejectedValue(new Error("Refused"));
  const mediaDevices = Object.assign(new EventTarget(), { getUserMedia });
  const page = new EventTarget();
  vi.stubGlobal("navigator", { mediaDevices, permissions: { query: async () => permission } });
  vi.stubGlobal("document", page);
  const lost = vi.fn();
  onMediaLost(lost);

  const media = await openMedia();
  first.track.dispatchEvent(new Event("ended"));
  await expect.poll(() => lost).toHaveBeenCalledOnce();
  mediaDevices.dispatchEvent(new Event("devicechange"));
  await expect.poll(() => getUserMedia).toHaveBeenCalledTimes(3);
  await nextRound();
  page.dispatchEvent(new Event("visibilitychange"));
  await expect.poll(() => getUserMedia).toHaveBeenCalledTimes(4);

  getUserMedia.mockResolvedValue(second.stream);
  await expect
    .poll(() => {
      // Sent again at each poll, since an event that comes before `nextChance` listens is lost.
      permission.dispatchEvent(new Event("change"));
      return [...tracks];
    })
    .toEqual([second.track]);

  // The browser asks once more, and the call is over before anybody answers.
  let refuse = () => {};
  const asking = new Promise((_, reject) => {
    refuse = () => reject(new Error("Refused"));
  });
  getUserMedia.mockReturnValueOnce(asking);
  second.track.dispatchEvent(new Event("ended"));
  media.stop();
  refuse();
  await nextRound();
  // The second microphone's success had cleared `isToldLost`, so without the check of `isStopped`
  // this refusal would be told as a second loss.
  expect(lost).toHaveBeenCalledOnce();
  expect(second.track.stop).toHaveBeenCalled();
});

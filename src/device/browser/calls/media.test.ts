import { expect, test, vi } from "vitest";
import { onMediaLost, openMedia } from "./media";

function microphone() {
  const track = Object.assign(new EventTarget(), { kind: "audio", enabled: true, stop: vi.fn() });
  return { track, stream: { getTracks: () => [track], getAudioTracks: () => [track] } };
}

test("a microphone that is forbidden in a call is said once, and back as soon as it is allowed", async () => {
  const [first, second] = [microphone(), microphone()];
  const tracks = new Set<unknown>([first.track]);
  const own = {
    ...first.stream,
    getTracks: () => [...tracks],
    removeTrack: (track: unknown) => tracks.delete(track),
    addTrack: (track: unknown) => tracks.add(track),
  };
  const permission = new EventTarget();
  const getUserMedia = vi.fn().mockResolvedValueOnce(own).mockRejectedValue(new Error("Refused"));
  const mediaDevices = Object.assign(new EventTarget(), { getUserMedia });
  vi.stubGlobal("navigator", { mediaDevices, permissions: { query: async () => permission } });
  const lost = vi.fn();
  onMediaLost(lost);

  const media = await openMedia();
  first.track.dispatchEvent(new Event("ended"));
  await expect.poll(() => lost).toHaveBeenCalledOnce();
  mediaDevices.dispatchEvent(new Event("devicechange"));
  await expect.poll(() => getUserMedia).toHaveBeenCalledTimes(3);

  getUserMedia.mockResolvedValue(second.stream);
  await expect
    .poll(() => {
      permission.dispatchEvent(new Event("change"));
      return [...tracks];
    })
    .toEqual([second.track]);
  expect(lost).toHaveBeenCalledOnce();
  media.stop();
  expect(second.track.stop).toHaveBeenCalled();
});

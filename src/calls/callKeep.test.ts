import { expect, test, vi } from "vitest";
import { type AudioRoute, installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { callKeepService } from "./callKeep";
import { currentCall } from "./currentCall";
import { beginCall } from "./lifecycle";

test("a voice call whose headset is gone is heard from the speaker", async () => {
  const phone = createMemoryDevice();
  installDevice(phone);
  const setAudioRoute = vi.spyOn(phone.callMedia, "setAudioRoute");
  const [speaker] = phone.audioRoutes;
  const headset: AudioRoute = { name: "Buds", type: "Bluetooth" };
  const person = { userNumber: "123456789", userName: "Ben", imageUrl: "" };
  beginCall({ person, isAudio: true, path: "device" });

  phone.audioRoutes.push(headset);
  callKeepService.followRoutes();
  await expect.poll(() => currentCall.get()?.route).toEqual(headset);
  phone.audioRoutes.pop();
  callKeepService.followRoutes();
  await expect.poll(() => currentCall.get()?.route).toEqual(speaker);
  expect(setAudioRoute.mock.calls).toEqual([[headset], [speaker]]);
});

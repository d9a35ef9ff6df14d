/*
 * Checks which audio routes and microphone states reach the system, with an in-memory device in
 * place of a real one. Routes are added to and removed from the device's own list, and the service
 * is then told to look again. The current call and the wished route live in modules that both
 * tests share, which is why the second test ends whatever call it finds before it begins its own.
 */
import { expect, test, vi } from "vitest";
import { type AudioRoute, installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { callKeepService } from "./callKeep";
import { currentCall } from "./currentCall";
import { beginCall, endCall } from "./lifecycle";

const person = { userNumber: "123456789", userName: "Ben", imageUrl: "" };

test("a voice call is heard from the speaker only while its headset is gone, or if the person wants it", async () => {
  const phone = createMemoryDevice();
  installDevice(phone);
  const setAudioRoute = vi.spyOn(phone.callMedia, "setAudioRoute");
  const [speaker] = phone.audioRoutes;
  const headset: AudioRoute = { name: "Buds", type: "Bluetooth" };
  beginCall({ person, isAudio: true, path: "device" });

  // Bluetooth is among the preferred types for a voice call and a speaker isn't, so the buds win
  // as soon as they are there. Once they are gone nothing preferred is left, and the first route
  // in the list, the speaker, takes over.
  phone.audioRoutes.push(headset);
  callKeepService.followRoutes();
  await expect.poll(() => currentCall.get()?.route).toEqual(headset);
  phone.audioRoutes.pop();
  callKeepService.followRoutes();
  await expect.poll(() => currentCall.get()?.route).toEqual(speaker);
  phone.audioRoutes.push(headset);
  callKeepService.followRoutes();
  await expect.poll(() => currentCall.get()?.route).toEqual(headset);
  if (speaker) await callKeepService.setRoute(speaker);
  // The person's wish for the speaker outranks the buds and the new monitor. The three routes are
  // noted, but the wished one is already in use, so no fifth switch follows.
  phone.audioRoutes.push({ name: "Monitor", type: "Speaker" });
  callKeepService.followRoutes();
  await expect.poll(() => currentCall.get()?.routes).toHaveLength(3);
  expect(setAudioRoute.mock.calls).toEqual([[headset], [speaker], [headset], [speaker]]);
});

test("after a muted call the system's controls show the next one's microphone as on", () => {
  const phone = createMemoryDevice();
  installDevice(phone);
  const shown = vi.spyOn(phone.systemCalls, "setMicrophone");
  const last = currentCall.get();
  if (last) endCall(last.key, "finished");
  // Muting leaves the control at false, and starting the next call has to send true, though nobody
  // has unmuted anything.
  callKeepService.muteCall(true);
  const next = beginCall({ person, isAudio: true, path: "device" });
  if (next) callKeepService.startCall(next);
  expect(shown.mock.calls).toEqual([[false], [true]]);
});

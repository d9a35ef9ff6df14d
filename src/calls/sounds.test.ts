/*
 * Checks the call sounds against a device in memory, which writes down each act instead of making
 * a noise. Fake timers stand in for the pauses and the fade, so a test moves time on by hand and
 * then reads the acts in order. The sounds module keeps what is playing in its own variables, and
 * these outlive a test although the device is new each time.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { installDevice } from "@/device";
import { createMemoryDevice, type MemoryDevice } from "@/device/memory";
import * as sounds from "./sounds";

let phone: MemoryDevice;
/**
 * Volume changes are left out, since a fade would bury the starts and stops under twelve of them.
 */
const done = () => phone.acts.map(([act]) => act).filter((act) => act !== "setVolume");

beforeEach(() => {
  phone = createMemoryDevice();
  installDevice(phone);
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

test("the ringback plays once, and gives way to the end tone", async () => {
  sounds.playOutgoingRingBack();
  sounds.playOutgoingRingBack();
  void sounds.playEndBusySound(false);
  expect(done()).toEqual(["start", "stop"]);
  // The ringback stops at once, but the vibration and the tone wait for this pause.
  await vi.advanceTimersByTimeAsync(300);
  expect(done()).toEqual(["start", "stop", "smallVibrate", "start"]);
  expect(phone.acts.at(-1)?.[1]).toMatch(/end\.mp3/);
});

test("a ringtone spares a voice note, and the next one starts while the last fades", async () => {
  globalState.isPlayingVoice = true;
  sounds.playIncomongRingBack();
  globalState.isPlayingVoice = false;
  expect(done()).toEqual([]);

  sounds.playIncomongRingBack();
  sounds.playIncomongRingBack();
  void sounds.stopIncomingRingBack();
  sounds.playIncomongRingBack();
  expect(done()).toEqual(["start", "start"]);
  // The fade takes 12 steps of 50 ms, so 600 ms reaches volume 0 and the stop.
  await vi.advanceTimersByTimeAsync(600);
  expect(phone.acts.slice(-2)).toEqual([
    ["setVolume", expect.any(String), 0],
    ["stop", expect.any(String)],
  ]);
});

test("an account that has chosen no ringtone doesn't ring with that of another", () => {
  prefs.ownCallSound.of("111111111").set("ringtone_bling.m4a");
  const heard = ["111111111", "222222222"].map((account) => {
    // A ringtone still held would keep the next one from starting. Stopping lets go of it before
    // the first wait, so there is no need to await the fade.
    void sounds.stopIncomingRingBack();
    globalState.currentUser = account;
    sounds.playIncomongRingBack();
    return phone.acts.at(-1)?.[1];
  });
  expect(heard).toEqual([
    expect.stringMatching(/bling/),
    expect.stringMatching(/call_notification/),
  ]);
});

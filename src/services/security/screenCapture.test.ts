/*
 * Sends capture requests to an in-memory device and reads back the one switch they share, outside
 * and during a call.
 */
import { loadPhone } from "@testing/phones/phone";
import { expect, test } from "vitest";
import { createMemoryDevice } from "@/device/memory";

async function openWindow() {
  const device = createMemoryDevice();
  const phone = await loadPhone(device, async () => ({
    ...(await import("./screenCapture")),
    ...(await import("@/core/globalState")),
  }));
  phone.globalState.currentUser = "555000111";
  return { ...phone, isSecure: () => device.screen.captureProtection().isWanted };
}

test("the window stays secure against a screen's wish, until the server lifts that", async () => {
  const phone = await openWindow();
  phone.setAndroidScreenSecure(false);
  phone.CaptureProtection.allow();
  // With isLifted still false, request turns false into true, and allow clears only the other
  // wish, prevented.
  expect(phone.isSecure()).toBe(true);
  phone.setAndroidScreenSecure(false, true);
  expect(phone.isSecure()).toBe(false);
});

test("during a call requests wait, and afterwards the last one wins", async () => {
  const phone = await openWindow();
  phone.setAndroidScreenSecure(false, true);
  phone.lockCaptureForCall();
  phone.setAndroidScreenSecure(true);
  phone.setAndroidScreenSecure(false);
  // A second lock keeps the queue, which unlocking runs in order: false from before the call, then
  // true, then false.
  phone.lockCaptureForCall();
  expect(phone.isSecure()).toBe(true);
  phone.unlockCaptureAfterCall();
  expect(phone.isSecure()).toBe(false);
});

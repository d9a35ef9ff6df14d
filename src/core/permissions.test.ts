/*
 * Runs the permission questions against an in-memory device, made anew for each test, and watches
 * the two flags that exempt the app from its lock. Where a refusal raises an alert, the test
 * dismisses it so that the waiting call can end.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { installDevice } from "@/device";
import { createMemoryDevice, type MemoryDevice } from "@/device/memory";
import { alertRequests, alertService } from "./alerts";
import { globalState } from "./globalState";
import { handleCallPermissions, MicroPhonePermissions, openSettings } from "./permissions";
import { endAway, whileAway } from "./state/away";
import { translateText } from "./texts";

let phone: MemoryDevice;
beforeEach(() => {
  phone = createMemoryDevice();
  installDevice(phone);
});

const isExemptFromLock = () => globalState.isTakingPermissions || globalState.isBrowsingGallery;

test("a call asks for what it needs, and only once", async () => {
  expect(await handleCallPermissions(true)).toBe("ok");
  expect(await handleCallPermissions(false)).toBe("ok");
  // The video call finds the microphone granted already and adds only the camera.
  expect(phone.permissions.asked).toEqual(["microphone", "camera"]);
});

test("a refused camera ends a video call's questions and leaves the lock armed", async () => {
  phone.permissions.refused.add("camera");
  const outcome = handleCallPermissions(false);
  // The outcome can't be awaited yet: the call is waiting for an answer to this alert.
  await expect
    .poll(() => alertRequests.get()[0]?.message)
    .toBe(translateText("CAMERA_PERMISSION_CALL"));
  expect(isExemptFromLock()).toBe(false);
  alertService.dismissAll();
  expect(await outcome).toBe("error");
  expect(phone.permissions.asked).toEqual(["camera"]);
});

test("a share sheet that ends leaves a prompt its exemption, and a return ends all but a picker's", async () => {
  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // Stays open until `answer` is called, so the share sheet begins and ends within it.
  const prompt = whileAway("prompt", () => answered);
  await whileAway("shareSheet", async () => {});
  expect(isExemptFromLock()).toBe(true);

  // Ends the prompt's exemption although its promise is still pending.
  endAway();
  expect(isExemptFromLock()).toBe(false);
  const picker = whileAway("picker", () => answered);
  endAway();
  expect(isExemptFromLock()).toBe(true);
  answer();
  await Promise.all([prompt, picker]);
  expect(isExemptFromLock()).toBe(false);
});

test("the app is exempt from the lock just as long as the system's prompt is open", async () => {
  vi.spyOn(phone.permissions, "request").mockImplementation(async () => {
    // Were this to fail, the rejection would carry another message than the one expected below.
    expect(isExemptFromLock()).toBe(true);
    throw new Error("prompt closed");
  });
  await expect(MicroPhonePermissions()).rejects.toThrow("prompt closed");
  expect(isExemptFromLock()).toBe(false);
});

test("an installed app, which has no address bar, names another way to the permissions", async () => {
  const isInstalled = vi.spyOn(phone.lastingStorage, "isInstalled");
  for (const [answer, way] of [
    [true, /settings of your phone/],
    [false, /beside the address/],
  ] as const) {
    isInstalled.mockReturnValue(answer);
    openSettings();
    await expect.poll(() => alertRequests.get()[0]?.message).toMatch(way);
    // Otherwise this alert could still be the first in the list when the next round looks there.
    alertService.dismissAll();
  }
});

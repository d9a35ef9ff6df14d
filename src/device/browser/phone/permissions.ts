/*
 * Tells whether the page may use the camera, the microphone or notifications, and asks for them.
 * `answer` looks up the gate of a permission, puts one question to it and turns the result into
 * "granted" or "denied". A name that has no gate counts as granted. `request` asks first, and
 * looks for a lasting block only when that has failed.
 */
import type { PermissionAnswer, PermissionName, Permissions } from "../../types";

interface Gate {
  isGranted(): Promise<boolean>;
  isBlocked(): Promise<boolean>;
  ask(): Promise<boolean>;
}

function captureGate(name: "camera" | "microphone", constraints: MediaStreamConstraints): Gate {
  const state = async () => (await navigator.permissions.query({ name })).state;
  return {
    isGranted: async () => (await state()) === "granted",
    isBlocked: async () => (await state()) === "denied",
    // A browser asks only when the device is opened, so it is opened and let go again.
    async ask() {
      const stream = await navigator.mediaDevices.getUserMedia(constraints);
      for (const track of stream.getTracks()) track.stop();
      return true;
    },
  };
}

const gates: Partial<Record<PermissionName, Gate>> = {
  camera: captureGate("camera", { video: true }),
  microphone: captureGate("microphone", { audio: true }),
  notifications: {
    isGranted: async () => Notification.permission === "granted",
    isBlocked: async () => Notification.permission === "denied",
    ask: async () => (await Notification.requestPermission()) === "granted",
  },
};

/** A refusal, a missing camera and a browser that doesn't know the permission all reject. */
async function answer(name: PermissionName, question: keyof Gate): Promise<PermissionAnswer> {
  const gate = gates[name];
  if (!gate) return "granted";
  // The gates' methods are async, so even a missing `Notification` or `mediaDevices` arrives here
  // as a rejection.
  return (await gate[question]().catch(() => false)) ? "granted" : "denied";
}

export const browserPermissions: Permissions = {
  check: (name) => answer(name, "isGranted"),
  async request(name) {
    if ((await answer(name, "ask")) === "granted") return "granted";
    // A question that was merely closed leaves the state undecided, which gives "denied", so the
    // app may ask again. A state that can't be read gives "denied" too.
    return (await gates[name]?.isBlocked().catch(() => false)) ? "never_ask_again" : "denied";
  },
};

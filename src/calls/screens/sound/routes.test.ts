/*
 * Checks which routes offeredRoutes keeps and in what order, and how textsOf titles speakers.
 */
import { expect, test } from "vitest";
import type { AudioRoute } from "@/device";
import { offeredRoutes, textsOf } from "./routes";

// In an audio call with "Speaker Phone Headset", the headset removes the phone and moves to the
// front, which leaves "Headset Speaker".
test.each([
  ["video", "Phone Speaker", "Speaker"],
  ["video", "Speaker Bluetooth Phone", "Speaker Bluetooth"],
  ["audio", "Speaker Phone", "Phone Speaker"],
  ["audio", "Speaker Phone Headset", "Headset Speaker"],
  ["audio", "Speaker Bluetooth Phone", "Phone Speaker Bluetooth"],
])("in a call of %s, %s are offered as %s", (kind, there, offered) => {
  const routes = there.split(" ").map((type) => ({ name: type, type }) as AudioRoute);
  const types = offeredRoutes(routes, kind === "audio").map(({ type }) => type);
  expect(types.join(" ")).toBe(offered);
});

test("two speakers have names of their own, and one is simply the speaker", () => {
  const speakers = ["Built-in", "HDMI"].map((name): AudioRoute => ({ name, type: "Speaker" }));
  expect(speakers.map((route) => textsOf(route, speakers).title)).toEqual(["Built-in", "HDMI"]);
  // Here each speaker is listed alone, so its own name gives way to the general one.
  expect(speakers.map((route) => textsOf(route, [route]).title)).toEqual(["Speaker", "Speaker"]);
});

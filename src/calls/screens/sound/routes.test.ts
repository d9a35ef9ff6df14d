import { expect, test } from "vitest";
import type { AudioRoute } from "@/device";
import { offeredRoutes } from "./routes";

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

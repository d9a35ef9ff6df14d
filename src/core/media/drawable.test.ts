/*
 * Checks which received pictures `makeDrawable` hands back untouched, scales or refuses, using
 * tiny hand-made headers in place of whole pictures. Measuring and scaling are mocked, so the
 * outcome hangs on the header bytes alone.
 */
import { expect, test, vi } from "vitest";
import { device } from "@/device";
import { makeDrawable, PORTRAIT } from "./drawable";

/**
 * A square's frame header: marker, length, precision, then height and width. A side of 100 gives
 * 0064 twice.
 */
const frameOf = (side: number) => `ffc0001108${side.toString(16).padStart(4, "0").repeat(2)}03`;

// With `PORTRAIT`, 3000² is 9,000,000 pixels, above 1500² but below 4096², hence scaled; 16,000²
// is beyond both.
test.each([
  ["a JPEG", `ffd8${frameOf(100)}`, "stays"],
  ["a JPEG that is larger than it says", `ffd8${frameOf(3000)}`, "is scaled"],
  ["a JPEG that would take all memory", `ffd8${frameOf(16_000)}`, "is refused"],
  ["a JPEG of an unusual layout", `ffd8ff01${frameOf(100)}`, "is refused"],
  ["a JPEG that ends before its size", `ffd8${frameOf(100).slice(0, 10)}`, "is refused"],
  ["a picture that may move", "474946383961", "is scaled"],
])("of other people's pictures, %s %s", async (_, hex, outcome) => {
  const picture = new Blob([Buffer.from(hex, "hex")]);
  const scaled = new Blob(["scaled"]);
  vi.spyOn(device.pictures, "measure").mockResolvedValue({ width: 100, height: 100 });
  vi.spyOn(device.pictures, "scale").mockResolvedValue({ file: scaled, width: 100, height: 100 });
  const drawn = await makeDrawable(picture, PORTRAIT).catch(() => undefined);
  expect(drawn).toBe({ stays: picture, "is scaled": scaled, "is refused": undefined }[outcome]);
});

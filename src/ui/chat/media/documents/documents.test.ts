/*
 * Checks the limits of the document viewer: how text is cut and decoded, which files need saving,
 * how large a PDF page is drawn, and what opens for a file that isn't there. The first three call
 * their functions directly; the last listens for the modal's update.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { subscribeTo } from "@/core/events";
import { modalUpdates } from "@/core/modals";
import { EMsgTypes } from "@/wire/enums";
import { messageFrom } from "@/wire/records/message";
import { needsSaving } from "./kinds";
import { openDocumentViewer } from "./open";
import { scaleFor } from "./pdf/drawPage";
import { readTextPreview } from "./textPreview";

/**
 * One byte for each letter, so counts here are also sizes in bytes.
 */
const letters = (count: number) => "a".repeat(count);

// The ü takes two bytes in UTF-8, so after 51,199 letters the cut at 51,200 falls in its middle.
// The half letter is dropped, whereas a byte damaged in the file itself shows as a replacement
// sign.
test.each([
  ["an empty file", [], { text: "", isCut: false }],
  ["as much as is shown", [letters(51_200)], { text: letters(51_200), isCut: false }],
  ["a cut inside a letter", [letters(51_199), "ü"], { text: letters(51_199), isCut: true }],
  ["the largest", [letters(5_242_880)], { text: letters(51_200), isCut: true }],
  ["one byte more", [letters(5_242_881)], undefined],
  ["UTF-16", [new Uint8Array([0xff, 0xfe, 0xfc, 0])], { text: "ü", isCut: false }],
  ["a table of Windows", [new Uint8Array([0xfc, 0x3b, 0xe9])], { text: "ü;é", isCut: false }],
  ["a damaged letter", ["üb", new Uint8Array([0xfc])], { text: "üb\ufffd", isCut: false }],
])("the preview of a text: %s", async (_, parts, preview) => {
  expect(await readTextPreview(new Blob(parts))).toEqual(preview);
});

// The two sizes lie on either side of the limit for text, so only .txt changes its answer. The
// capitals check that endings are compared in lower case, and .wav counts as a kind that isn't
// known.
test("only what can be read or heard here is sent to somebody who may not save it", () => {
  const types = [".PDF", ".txt", ".M4A", ".docx", ".wav"];
  const unreadable = (bytes: number) => types.filter((fileType) => needsSaving(fileType, bytes));
  expect(unreadable(5_242_880)).toEqual([".docx", ".wav"]);
  expect(unreadable(5_242_881)).toEqual([".txt", ".docx", ".wav"]);
});

// The first is simply 1200 / 600 = 2. The second would need 9, but is held at 8 million pixels,
// which is the root of 8 for each side. The third is held by its height: 16,384 at 0.5 is 8192.
test.each([
  ["a letter, fitted", 600, 800, 1200, 2],
  ["a square, enlarged past the memory", 1000, 1000, 9000, Math.sqrt(8)],
  ["an endless strip", 1, 16_384, 1200, 0.5],
])("a page's canvas: %s", (_, width, height, wanted, scale) => {
  expect(scaleFor({ width, height }, wanted)).toBeCloseTo(scale);
});

test("a document that isn't on the phone, and mustn't be saved, opens its page all the same", async () => {
  const show = vi.fn();
  // Ends the subscription with the test, so that it doesn't hear later ones.
  onTestFinished(subscribeTo(modalUpdates, show));
  await openDocumentViewer(messageFrom({ type: EMsgTypes.file, isMediaAvailable: false }));
  const props = expect.objectContaining({ file: "", canSave: false });
  expect(show).toHaveBeenCalledWith(expect.objectContaining({ modalName: "DocumentModal", props }));
});

/*
 * Puts mayUseThisWindow on an in-memory device, answers its question by button text, then compares
 * the returned permission and the clipboard with each row.
 */
import { watchOutputs } from "@testing/outputs";
import { expect, test, vi } from "vitest";
import { globalState } from "@/core/globalState";
import { installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { mayUseThisWindow } from "./installFirst";

const INVITATION = "https://yarvo.example/invite/1f";

test.each([
  ["takes an invitation along", INVITATION, "OK", INVITATION],
  ["needs no copy of one in the tab", INVITATION, "Use the tab", ""],
  ["takes nothing else along", "https://other.example/invite/1f", "OK", ""],
  ["may have come without a link", null, "OK", ""],
])("whoever is advised to install first %s", async (_, link, answer, copied) => {
  const device = createMemoryDevice();
  installDevice(device);
  // Without a place to install, mayUseThisWindow returns true at once and there is no question to
  // answer.
  vi.spyOn(device.lastingStorage, "placeToInstall").mockReturnValue("homeScreen");
  Object.assign(globalState, { linksUrl: "https://yarvo.example", clickedLink: link });
  const { alerts, press } = await watchOutputs();

  // Not awaited yet: the promise settles only after press has answered, so awaiting here would
  // hang.
  const mayUse = mayUseThisWindow();
  expect(alerts().join().includes("copies the invitation")).toBe(link === INVITATION);
  press(answer);
  // The tab button is the confirming one and gives true; "OK" is the cancelling one and gives
  // false.
  expect(await mayUse).toBe(answer === "Use the tab");
  expect(await device.links.getClipboard()).toBe(copied);
});

/*
 * Runs the advice against an in-memory device and checks, for each row, whether the alert mentions
 * copying, which answer the promise gives and what the clipboard holds afterwards.
 */
import { watchOutputs } from "@testing/outputs";
import { expect, test, vi } from "vitest";
import { globalState } from "@/core/globalState";
import { installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { provideShellPorts } from "@/ui/shell/ports";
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
  vi.spyOn(device.lastingStorage, "placeToInstall").mockReturnValue("homeScreen");
  Object.assign(globalState, { linksUrl: "https://yarvo.example", clickedLink: null });
  provideShellPorts({
    hideSplash() {},
    // The link appears only once the engines load, so reading `clickedLink` before awaiting them
    // would find null and fail the first row.
    loadEngines: async () => void Object.assign(globalState, { clickedLink: link }),
  });
  const { alerts, press } = await watchOutputs();

  // Not awaited yet, since it settles only after `press` answers the alert.
  const mayUse = mayUseThisWindow();
  await expect.poll(alerts).toHaveLength(1);
  expect(alerts().join().includes("copies the invitation")).toBe(link === INVITATION);
  press(answer);
  expect(await mayUse).toBe(answer === "Use the tab");
  expect(await device.links.getClipboard()).toBe(copied);
});

/*
 * Runs the crash reporter on a simulated phone and follows two errors from the file they wait in
 * to the server's report store.
 */
import { openPhone } from "@testing/phones/accounts";
import { openServer } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";

test("a crash in the background is posted at the next start, with nothing in it that runs", async () => {
  const server = await openServer();
  const received = vi.spyOn(server.store.reports, "add");
  const phone = await openPhone(server, { load: () => import("./crashReports") });

  phone.device.setAppState("background");
  // Both reports start together, and each one reads the file, adds its record and writes it all
  // back. If they didn't take turns, the later write would drop the other's record.
  await Promise.all([
    phone.reportJsError("<script>first</script>", "at <a>", false),
    phone.reportJsError("second", "at b", true),
  ]);
  await phone.reportStoredCrashes();
  expect(received).not.toHaveBeenCalled();

  phone.device.setAppState("active");
  await phone.reportStoredCrashes();
  const reports = received.mock.calls.map(([, , report]) => report);
  expect(reports).toMatchObject([
    { fatal: false, message: expect.stringContaining("first") },
    { fatal: true, message: expect.stringMatching(/<b>Message:<\/b> second,$/) },
  ]);
  expect(JSON.stringify(reports)).not.toMatch(/<script|<a>/);
  expect(await phone.readCrashFile()).toEqual([]);
});

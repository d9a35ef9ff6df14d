/*
 * Checks when the app may start anew for a theme, a language or an update. The first four tests
 * bring about a call, a failed fetch, a full disk or an unsent message, go through offerRestart or
 * redirectToStore, and then look at whether device.screen.restart was called. The last follows
 * handleThemCallback into prefs.colorScheme. callState is shared by the tests, so the first two
 * end their call again.
 */
import { withFreshDatabase } from "@testing/database";
import { own, store } from "@testing/messages";
import { watchOutputs } from "@testing/outputs";
import { expect, test, vi } from "vitest";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { callState } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { getDB } from "@/db/engine/connection";
import { writeRotatingCopy } from "@/db/engine/copies";
import { getBackupSlotPath, holdsDatabase, SINGLE_COPY } from "@/db/engine/files";
import { proceedDatabaseBackup } from "@/db/engine/lifecycle";
import { device } from "@/device";
import { UnreachableError } from "@/wire/expected";
import { provideServicePorts, servicePorts } from "../ports";
import { handleThemCallback, offerRestart, redirectToStore } from "./restart";

withFreshDatabase();

test("a restart that was offered before a call came doesn't end the call", async () => {
  const { alerts, press } = await watchOutputs();
  const restart = vi.spyOn(device.screen, "restart");
  offerRestart("CANNOT_CHANGE_THEME");
  await expect.poll(alerts).toContain(translateText("ALERT20"));
  callState.set({ answerdCall: true });
  press(translateText("ALERT21"));
  await expect.poll(alerts).toContain(translateText("CANNOT_CHANGE_THEME"));
  expect(restart).not.toHaveBeenCalled();
  callState.set({ answerdCall: false });
});

test("an update neither ends a call that comes while it is fetched, nor restarts for nothing", async () => {
  const { alerts } = await watchOutputs();
  const restart = vi.spyOn(device.screen, "restart");
  const fetching = vi.spyOn(device.screen, "fetchRelease");
  // The call begins inside the fetch, so redirectToStore has passed its first look at isInCall and
  // must find the call with the second one.
  fetching.mockImplementationOnce(async () => callState.set({ answerdCall: true }));
  await redirectToStore();
  callState.set({ answerdCall: false });
  fetching.mockRejectedValueOnce(new UnreachableError("No line"));
  await redirectToStore();
  await expect
    .poll(() => alerts().slice(-2))
    .toEqual([translateText("CANNOT_UPDATE_DURING_CALL"), translateText("REQUEST_FAILED")]);
  expect(restart).not.toHaveBeenCalled();
});

test("the copies of the database make way for an update, and no more of them than need be", async () => {
  await Promise.all([watchOutputs(), proceedDatabaseBackup()]);
  await writeRotatingCopy(await getDB());
  provideServicePorts({ ...servicePorts, showSplash() {} });
  const restart = vi.spyOn(device.screen, "restart");
  const newest = getBackupSlotPath(0);
  // In the first round the fetch fails until the single copy is gone, in the second until the
  // newest rotating copy is. That the newest still holds a database at the start of the second
  // round shows that the first gave up no more than it had to.
  for (const inTheWay of [SINGLE_COPY, newest]) {
    vi.spyOn(device.screen, "fetchRelease").mockImplementation(async () => {
      if (await device.database.size(inTheWay))
        throw new DOMException("The release has no room.", "QuotaExceededError");
    });
    expect(await holdsDatabase(newest)).toBe(true);
    expect(await redirectToStore()).toBe(true);
  }
  await expect.poll(() => restart.mock.calls.length).toBe(2);
});

test("whoever asks for a restart hears first that something is still going out", async () => {
  await store(own(1, { isMsgSent: false }));
  const { alerts, press } = await watchOutputs();
  const restart = vi.spyOn(device.screen, "restart");
  vi.spyOn(device.screen, "fetchRelease").mockResolvedValue();
  const waits = translateText("UNSENT_GOES_LATER");
  offerRestart("CANNOT_CHANGE_LANGUAGE");
  await expect.poll(alerts).toContain(`${translateText("ALERT20")}\n\n${waits}`);

  const updating = redirectToStore();
  await expect.poll(alerts).toContain(waits);
  press(translateText("CANCEL"));
  await updating;
  expect(restart).not.toHaveBeenCalled();
});

test("the last choice of a theme holds, also when it takes back one that waits for its restart", () => {
  const running = globalState.theme;
  const other = running === "dark" ? "light" : "dark";
  const storedAfter = (choice: string) => {
    handleThemCallback(choice);
    return prefs.colorScheme.get();
  };

  // If "dark" is running, "light" is stored, "close" leaves it, and "dark" is stored again
  // although it is in force; otherwise the next start would still bring "light".
  expect([other, "close", running].map(storedAfter)).toEqual([other, other, running]);
  callState.set({ answerdCall: true });
  // During a call the other theme is refused and the stored one stays, while choosing the running
  // theme needs no restart and goes through.
  expect([other, running].map(storedAfter)).toEqual([running, running]);
});

/*
 * Checks the time limits of bucket transfers with device calls that are mocked never to answer, so
 * that nothing but a timer can end them. Fake time is moved forward, then the abort signal that
 * the device call was given and the result of the transfer are looked at.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { backupPrefs, backupSecrets } from "@/core/prefs/backupPrefs";
import { device } from "@/device";
import { listBucket, putToBackupBucket } from "./transfer";

const ME = "111111111";
const MINUTE_MS = 60_000;

beforeEach(async () => {
  for (const known of [backupPrefs.bucketName, backupPrefs.bucketAccessKey]) known.of(ME).set("a");
  await backupSecrets.bucketSecretKey.of(ME).save("b");
  await backupSecrets.bucketSessionToken.of(ME).save("c");
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
});

test("a server that never answers holds up a listing for ten minutes, and no longer", async () => {
  const asked = vi
    .spyOn(device.backupFiles, "listBackupObjects")
    .mockReturnValue(new Promise(() => {}));
  const listing = listBucket("test", ME, "folder/");
  await vi.advanceTimersByTimeAsync(10 * MINUTE_MS);
  expect(asked.mock.lastCall?.[1].aborted).toBe(true);
  expect(await listing).toBeUndefined();
});

test("a long history has an hour to go up, which is all that the server allows", async () => {
  const path = `${device.files.folders.documents}/history`;
  // At 8 bytes per ms this size needs 6,250,000 ms, about 104 minutes, on top of the basic 30, so
  // the cap of 60 minutes decides.
  await device.files.write(path, new Uint8Array(50_000_000));
  const sending = vi
    .spyOn(device.backupFiles, "uploadBackupFile")
    .mockReturnValue(new Promise(() => {}));
  const isGivenUp = () => sending.mock.lastCall?.[2].aborted;
  const sent = putToBackupBucket(path, "folder/atlas.db", "test", ME);
  await vi.advanceTimersByTimeAsync(59 * MINUTE_MS);
  expect(isGivenUp()).toBe(false);
  await vi.advanceTimersByTimeAsync(2 * MINUTE_MS);
  expect(isGivenUp()).toBe(true);
  expect(await sent).toBeUndefined();
});

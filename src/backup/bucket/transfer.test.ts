import { expect, test, vi } from "vitest";
import { backupPrefs, backupSecrets } from "@/core/prefs/backupPrefs";
import { device } from "@/device";
import { listBucket } from "./transfer";

const ME = "111111111";

test("a server that never answers holds up a listing for ten minutes, and no longer", async () => {
  for (const known of [backupPrefs.bucketName, backupPrefs.bucketAccessKey]) known.of(ME).set("a");
  await backupSecrets.bucketSecretKey.of(ME).save("b");
  await backupSecrets.bucketSessionToken.of(ME).save("c");
  vi.useFakeTimers();
  const asked = vi
    .spyOn(device.backupFiles, "listBackupObjects")
    .mockReturnValue(new Promise(() => {}));
  const listing = listBucket("test", ME, "folder/");
  await vi.advanceTimersByTimeAsync(600_000);
  vi.useRealTimers();
  expect(asked.mock.lastCall?.[1].aborted).toBe(true);
  expect(await listing).toBeUndefined();
});

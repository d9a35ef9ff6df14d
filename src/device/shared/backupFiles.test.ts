/*
 * Checks that an HTML page served in place of the storage server's answer counts as a lost
 * connection for upload, deletion and listing alike.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { createMemoryDevice } from "../memory";

const { files, backupFiles } = createMemoryDevice();
const { signal } = new AbortController();
const PLACE = {
  server: "https://backup.test",
  bucketName: "backups",
  accessKey: "a",
  secretKey: "b",
  sessionToken: "c",
  key: "1/atlas.db",
};

// Taken at face value, 200 would pass for success and 404 for a missing backup.
test.each([200, 404])(
  "a network's sign-in page with %i says nothing of the backup",
  async (status) => {
    vi.stubGlobal(
      "fetch",
      async () => new Response("<html>", { status, headers: { "Content-Type": "text/html" } }),
    );
    onTestFinished(() => void vi.unstubAllGlobals());
    // The upload reads this file before it sends anything, so it has to exist for the request to
    // be reached.
    await files.write("/documents/snapshot", "chats");
    const replies = [
      await backupFiles.uploadBackupFile("/documents/snapshot", PLACE, signal),
      await backupFiles.deleteBackupObject(PLACE, signal),
      await backupFiles.listBackupObjects(PLACE, signal),
    ];
    expect(replies).toEqual(Array(3).fill({ status: "failed", data: "no connection" }));
  },
);

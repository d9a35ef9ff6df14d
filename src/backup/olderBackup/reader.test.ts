/*
 * Builds a real snapshot from one sent and one unsent message, opens it through the older backup's
 * reader, and checks that each message keeps its own state.
 */
import { ME, phone, withFreshDatabase } from "@testing/database";
import { own, store } from "@testing/messages";
import { expect, test } from "vitest";
import { backupSecrets } from "@/core/prefs/backupPrefs";
import { buildBackupDatabase } from "../snapshot/build";
import { BackupDatabaseReader, databasePath, discardDatabase } from "./reader";

const KEY = "5e".repeat(32);
const FILE = "1.sqlite";

withFreshDatabase();

test("what an older backup has as unsent waits for its author", async () => {
  // Must come before the build: the snapshot is opened with this same key further down.
  await backupSecrets.secretKey.of(ME).save(KEY);
  await store(own(1), own(2, { isMsgSent: false }));
  const snapshot = await buildBackupDatabase(ME);
  if (typeof snapshot !== "object") throw new Error("There is no snapshot");
  // `initDb` looks for the file only under `databasePath` and throws if it isn't there.
  await phone.files.copy(snapshot.path, databasePath(FILE));
  await BackupDatabaseReader.initDb(KEY, FILE);
  expect(await BackupDatabaseReader.getAllMessagesOfQuon(ME)).toMatchObject([
    { isMsgSent: 1, isMessageDelivered: 1 },
    { isMsgSent: 0, isMessageDelivered: 0 },
  ]);
  await BackupDatabaseReader.closeDatabase();
  await discardDatabase(FILE);
});

/*
 * Runs the restore of an older backup on a simulated phone, with the storage, the downloads and
 * the reader's queries replaced by stubs. What happens after reading is real: rows go into the
 * phone's own database, friends' secrets are agreed anew, and files are fetched or counted as
 * missing. Each test starts from an empty backup and overrides just the stubs that it needs.
 */
import { eventually } from "@testing/phones/chatting";
import { openMessenger, openServer } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";
import { TransferError } from "@/device/transfer/types";

const load = async () => ({
  ...(await import("@/services/links/addresses")),
  ...(await import("@/transport")),
  ...(await import("./reader")),
  ...(await import("./restore")),
  ...(await import("../runs/triggers")),
});

/** Ada's phone, and an older backup with nothing in it. */
async function withOlderBackup() {
  const ada = await openMessenger(await openServer(), "Ada", { load });
  const { BackupDatabaseReader: reader, device } = ada;
  ada.addresses.olderBackups = "/older";
  vi.spyOn(ada.nativeHelper, "checkS3BackupFileExists").mockResolvedValue({ exists: true });
  // With this stub the downloaded file needn't be a database, so the tests can write plain text in
  // its place.
  vi.spyOn(reader, "initDb").mockResolvedValue();
  vi.spyOn(reader, "getAllFriendsOfQuon").mockResolvedValue([]);
  vi.spyOn(reader, "getAllMessagesOfQuon").mockResolvedValue([]);
  vi.spyOn(reader, "getAllChatsOfQuon").mockResolvedValue([]);
  return { ada, reader, device };
}

test("who comes back has the secret that follows from the account's present key", async () => {
  const { ada, reader, device } = await withOlderBackup();
  const { dbService, userNumber: friendOf, cryptoService, privateKey: myPrivateKey } = ada;
  const { publicKey } = await cryptoService.getUserKeys();
  const friend = { friendOf, userNumber: "111111111", publicKey, secretKey: "of another phone" };
  vi.spyOn(reader, "getAllFriendsOfQuon").mockResolvedValue([friend]);
  vi.spyOn(reader, "getAllMediaOfQuon").mockResolvedValue([]);
  // The text must not be empty, because the restore rejects a database file of zero bytes.
  vi.spyOn(device.transfers, "downloadFile").mockImplementation(({ to }) =>
    device.files.write(to, "database"),
  );
  expect(await ada.restoreBackup(friendOf, "sesame")).toMatchObject({ outcome: "done" });
  const secretKey = await cryptoService.getSharedSecretKey({
    myPrivateKey,
    otherUserPublicKey: publicKey,
  });
  // The stored secret must be the one derived from this phone's private key, not the "of another
  // phone" that came with the row.
  expect(await dbService.getFriendByNumber(friend.userNumber)).toMatchObject({ secretKey });
});

test("a line that dies among thousands of files ends the restore, and counts what is left", async () => {
  const { ada, reader, device } = await withOlderBackup();
  const notes = Array.from({ length: 1000 }, (_, n) => ({
    type: "voice",
    content: `Yarvo/${n}.m4a`,
  }));
  vi.spyOn(reader, "getAllMediaOfQuon").mockResolvedValue(notes);
  // The one-time implementation answers the first call, which fetches the database. Each later
  // call, for a media file, is rejected.
  const fetching = vi
    .spyOn(device.transfers, "downloadFile")
    .mockRejectedValue(new TransferError("broken"))
    .mockImplementationOnce(({ to }) => device.files.write(to, "database"));

  const outcome = await ada.restoreBackup(ada.userNumber, "sesame");
  // Three files fail in a row, then the other 997 are counted without being tried: 3 + 997 = 1000.
  // That makes four downloads with the database's.
  expect(outcome).toEqual({ outcome: "done", missing: notes.length });
  expect(fetching.mock.calls.length).toBeLessThan(10);
});

test("a restore that is killed leaves no copy of the history behind", async () => {
  const { ada, device } = await withOlderBackup();
  const folder = `${device.files.folders.library}/LocalDatabase`;
  vi.spyOn(device.transfers, "downloadFile").mockImplementation(async ({ to }) => {
    await device.files.write(to, "half a database");
    // This promise never settles, so the restore hangs in its download and its own cleanup doesn't
    // run.
    return new Promise(() => {});
  });
  void ada.restoreBackup(ada.userNumber, "sesame");
  await eventually(() => device.files.names(folder)).toHaveLength(1);
  await ada.tidyUpOlderRestore();
  // The tidying leaves the file alone while a restore is under way in the same process.
  expect(await device.files.names(folder)).toHaveLength(1);

  // After the restart no restore is running, so the start's backup run can sweep the file away.
  const later = await ada.restart();
  await later.runBackupIfDue("app-start");
  await eventually(() => later.device.files.names(folder)).toEqual([]);
});

test("what a self-destruct has taken from the phone comes back with the backup", async () => {
  const { ada, reader, device } = await withOlderBackup();
  const { dbService, userNumber } = ada;
  const message = { conversationId: "group", created: "1700000000000", user: "111111111" };
  const row = { ...message, time: message.created, type: "text", content: "hello" };
  await dbService.addMessage(row);
  await dbService.deleteDataForSelfDestruct(userNumber);
  // As the next sign-in does.
  await dbService.reopenAccount(userNumber);
  vi.spyOn(reader, "getAllMessagesOfQuon").mockResolvedValue([
    { ...row, isMessageFor: userNumber },
  ]);
  vi.spyOn(reader, "getAllMediaOfQuon").mockResolvedValue([]);
  vi.spyOn(device.transfers, "downloadFile").mockImplementation(({ to }) =>
    device.files.write(to, "database"),
  );

  expect(await ada.restoreBackup(userNumber, "sesame")).toMatchObject({ outcome: "done" });
  // An array must match in length too, so the message has to come back exactly once.
  expect(await dbService.getMessagebyChatId("group")).toMatchObject([{ content: "hello" }]);
});

import { openMessenger, openServer } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";
import { TransferError } from "@/device/transfer/types";

const load = async () => ({
  ...(await import("@/services/links/addresses")),
  ...(await import("@/transport")),
  ...(await import("./reader")),
  ...(await import("./restore")),
});

test("a line that dies among thousands of files ends the restore, and counts what is left", async () => {
  const ada = await openMessenger(await openServer(), "Ada", { load });
  const { BackupDatabaseReader: reader, device } = ada;
  ada.addresses.olderBackups = "/older";
  vi.spyOn(ada.nativeHelper, "checkS3BackupFileExists").mockResolvedValue({ exists: true });
  vi.spyOn(reader, "initDb").mockResolvedValue();
  vi.spyOn(reader, "getAllFriendsOfQuon").mockResolvedValue([]);
  vi.spyOn(reader, "getAllMessagesOfQuon").mockResolvedValue([]);
  vi.spyOn(reader, "getAllChatsOfQuon").mockResolvedValue([]);
  const notes = Array.from({ length: 1000 }, (_, n) => ({
    type: "voice",
    content: `Yarvo/${n}.m4a`,
  }));
  vi.spyOn(reader, "getAllMediaOfQuon").mockResolvedValue(notes);
  const fetching = vi
    .spyOn(device.transfers, "downloadFile")
    .mockRejectedValue(new TransferError("broken"))
    .mockImplementationOnce(({ to }) => device.files.write(to, "database"));

  const outcome = await ada.restoreBackup(ada.userNumber, "sesame");
  expect(outcome).toEqual({ outcome: "done", missing: notes.length });
  expect(fetching.mock.calls.length).toBeLessThan(10);
});

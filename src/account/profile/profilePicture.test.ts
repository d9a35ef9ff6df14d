/*
 * Takes the profile picture through its failures: no room in the phone's database, a lost answer,
 * an upload cut short, and a removal in the middle of a download. Single methods are mocked to
 * fail or wait at the chosen moment. The checks then look at the account's record, the files on
 * the device and what a friend's database holds.
 */
import { eventually } from "@testing/phones/chatting";
import { openFriends, openMessenger, openServer } from "@testing/phones/messenger";
import { loadServices } from "@testing/phones/services";
import { expect, test, vi } from "vitest";

const PICTURE = {
  bytes: Uint8Array.from(Buffer.from("ffd8ffc0001108004b004b03ffd9", "hex")),
  mime: "image/jpeg",
} as const;

/**
 * Spread into one object, so that a test finds services and picture functions alike on the
 * messenger, such as ada.saveProfilePicture.
 */
const loadPictures = async () => ({
  ...(await import("@/messaging/files/localFiles")),
  ...(await loadServices()),
  ...(await import("@/core/media/mediaPaths")),
  ...(await import("@/api/errors")),
  ...(await import("@/services/files/pictures")),
  ...(await import("./profilePicture")),
});

test("a picture that the server has taken is kept, though the phone has no room to note it", async () => {
  const ada = await openMessenger(await openServer(), "Ada", { load: loadPictures });
  const noting = vi.spyOn(ada.dbService, "addUser");
  noting.mockRejectedValue(new DOMException("Full", "QuotaExceededError"));
  await ada.saveProfilePicture(PICTURE);

  const { imageUrl, thumbLocalUrl } = ada.corvelService.get();
  expect(imageUrl).toMatch(/^http/);
  expect(await ada.device.files.exists(ada.pathFinder(thumbLocalUrl ?? ""))).toBe(true);
});

test("friends see a new picture, small and whole, though the server never said that it has it", async () => {
  const { ada, ben } = await openFriends(await openServer(), { load: loadPictures });
  const { uploadProfilePicture } = ada.apiService;
  // The real upload runs first and the error follows it, so the server has the picture while the
  // phone takes the step for failed.
  vi.spyOn(ada.apiService, "uploadProfilePicture").mockImplementationOnce(async (...picture) => {
    await uploadProfilePicture(...picture);
    throw new ada.ApiError("network", "The answer was lost");
  });
  await expect(ada.saveProfilePicture(PICTURE)).rejects.toThrow("lost");
  await eventually(() => ben.dbService.getFriendByName(ada.userNumber)).toMatchObject({
    imageUrl: expect.stringMatching(/^http/),
    thumbBase64: expect.stringMatching(/^data:image/),
  });
});

test("a picture whose upload a kill has cut short is off the phone after the next start", async () => {
  const ada = await openMessenger(await openServer(), "Ada", { load: loadPictures });
  const uploading = vi.spyOn(ada.apiService, "uploadProfilePicture");
  // A promise that never settles holds the save between writing the file and keeping it.
  uploading.mockReturnValue(new Promise(() => {}));
  void ada.saveProfilePicture(PICTURE);
  // The file is written before the upload is called, so from here on the restart will find it.
  await eventually(() => uploading.mock.calls.length).toBe(1);

  const later = await ada.restart();
  const pictures = async () =>
    (await later.device.files.names(later.globalState.directoryUrl)).filter((name) =>
      name.endsWith(".jpeg"),
    );
  // The file outlives the restart itself; it goes with the work on pending media that follows.
  expect(await pictures()).toHaveLength(1);
  await later.getPendingMediaUpdatesAndProcessThem();
  expect(await pictures()).toEqual([]);
});

test("a picture that is removed while its copy is being fetched doesn't come back with that", async () => {
  const ada = await openMessenger(await openServer(), "Ada", { load: loadPictures });
  await ada.saveProfilePicture(PICTURE);
  const { files } = ada.device;
  const before = await files.names(ada.globalState.directoryUrl);
  const { write } = files;
  // The removal runs inside the first write, and the real write goes on after it. So the fetched
  // file lands when the record has already let go of the picture.
  vi.spyOn(files, "write").mockImplementationOnce(async (...given) => {
    await ada.removeProfilePicture();
    return write(...given);
  });
  await ada.downloadUserImage(ada.corvelService.get().imageUrl ?? "");
  expect(ada.corvelService.get().thumbLocalUrl).toBe("");
  expect(before).toHaveLength(1);
  expect(await files.names(ada.globalState.directoryUrl)).toEqual([]);
});

import { openMessenger, openServer } from "@testing/phones/messenger";
import { loadServices } from "@testing/phones/services";
import { expect, test, vi } from "vitest";

const loadPictures = async () => ({
  ...(await loadServices()),
  ...(await import("@/core/media/mediaPaths")),
  ...(await import("./profilePicture")),
});

test("a picture that the server has taken is kept, though the phone has no room to note it", async () => {
  const ada = await openMessenger(await openServer(), "Ada", { load: loadPictures });
  const noting = vi.spyOn(ada.dbService, "addUser");
  noting.mockRejectedValue(new DOMException("Full", "QuotaExceededError"));
  await ada.saveProfilePicture({
    bytes: new Uint8Array([0xff, 0xd8, 0xff, 0xe0]),
    mime: "image/jpeg",
  });

  const { imageUrl, thumbLocalUrl } = ada.corvelService.get();
  expect(imageUrl).toMatch(/^http/);
  expect(await ada.device.files.exists(ada.pathFinder(thumbLocalUrl ?? ""))).toBe(true);
});

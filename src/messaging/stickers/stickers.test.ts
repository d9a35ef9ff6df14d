/*
 * Runs the sticker engine on a messenger that talks to a test server. The tests cover syncing the
 * catalogue, keeping a sender's sticker apart from the catalogue's own, and fetching the files of
 * an official account. Downloads go on in the background after the engine's call resolves, so
 * their outcome is polled with `eventually`.
 */
import { eventually, load } from "@testing/phones/chatting";
import { openMessenger, openServer } from "@testing/phones/messenger";
import { formWith, signUpRaw } from "@testing/raw/rawApi";
import { expect, test, vi } from "vitest";
import { TransferError } from "@/device/transfer/types";
import { createChatID } from "@/wire/chatId";
import { EMsgTypes, EStickerCategories } from "@/wire/enums";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { messageFrom, visualContentOf } from "@/wire/records/message";
import type { StickerFile } from "./files";

/**
 * Imported when a messenger is opened and merged into one object, so a test reaches the engine,
 * the preferences and the file functions through `ada`.
 */
const loadStickers = async () => ({
  ...(await load()),
  ...(await import("@/core/media/mediaPaths")),
  ...(await import("@/core/prefs")),
  ...(await import("../media")),
  ...(await import("./engine")),
  ...(await import("./files")),
});

async function adaAlone() {
  const server = await openServer();
  return { server, ada: await openMessenger(server, "Ada", { load: loadStickers }) };
}

/**
 * All five dates have to be there, because a pass skips the steps from the first missing one on.
 */
const catalogueOf = (date: string) =>
  ["UPDATE", "DELETED", "CAT_ADDED", "PACK_ADDED", "PACK_UPDATE"].map((list) => ({
    itemKey: `STICKERS_${list}_DATE`,
    itemValue: date,
  }));

// A local sticker that the server doesn't list has to vanish, which shows that the sync replaces
// the rows and doesn't only add to them.
test("passes that overlap leave the whole catalogue, and a new one keeps what was sent", async () => {
  const { ada } = await adaAlone();
  const { dbService, engine, messagesService } = ada;
  await dbService.addSticker({ stickerCode: "WITHDRAWN" });
  const sync = (date: string) => engine.proceedStickersValidation(catalogueOf(date));
  // Both are started at once, but the second pass waits for the first and then finds its date
  // outdated.
  await Promise.all([sync("1"), sync("2")]);

  const all = await dbService.getAllStickers();
  expect(all.length).toBeGreaterThan(ada.globalState.stickersPageSize / 2);
  expect(all.map(({ stickerCode }) => stickerCode)).not.toContain("WITHDRAWN");
  const categories = await messagesService.getStickerCategories();
  expect(categories.map(({ categoryCode }) => categoryCode)).toEqual(
    expect.arrayContaining(Object.values(EStickerCategories)),
  );
  const [pack] = await messagesService.getStickerPacks(EStickerCategories.STATIC);
  const shelf = await dbService.getStickersByCategory(
    EStickerCategories.STATIC,
    pack?.packName ?? "",
  );
  const sent = shelf.at(-1)?.stickerCode ?? "";
  // Raises the count from nothing to 1, which has to survive the replacement under date "3" below.
  await dbService.updateStickerSentCount(sent);

  // Stickers name their pack in the app's language.
  ada.prefs.defaultLanguage.set("de");
  // The date is the one already stored, so only the changed language makes this pass fetch again.
  await sync("2");
  const [german] = await messagesService.getStickerPacks(EStickerCategories.STATIC);
  const inGerman = await dbService.getStickersByCategory(
    EStickerCategories.STATIC,
    german?.packName ?? "",
  );
  // The shelf is looked up by the German pack name, so it is full only if stickers and packs
  // changed together.
  expect(inGerman).toHaveLength(shelf.length);
  expect(await messagesService.getStickerCategories()).not.toEqual(categories);

  await sync("3");
  expect(await dbService.getRecentStickers()).toMatchObject([{ stickerCode: sent, sentCount: 1 }]);
  // Date and language are both known now, so no request is due. One that failed would be repeated,
  // with 63 seconds of pauses in between.
  await ada.goOffline();
  await sync("3");
});

test("a stranger can't put another picture in the place of a sticker of the catalogue", async () => {
  const { ada } = await adaAlone();
  await ada.engine.proceedStickersValidation(catalogueOf("1"));
  // SVG files are text, so two pictures can be compared as strings.
  const [mine, other] = (await ada.dbService.getAllStickers()).filter(
    ({ extenshion }) => extenshion === ".svg",
  );
  if (!mine || !other) throw new Error("The catalogue has too few pictures");
  const textOf = async (file: StickerFile) => (await ada.openSticker(file)).text();
  // The forged sticker bears the name of `mine` and the address of `other`. It is opened first on
  // purpose: were it stored under its claimed name, the next line would find that file and draw
  // the wrong picture.
  const sent = await textOf(ada.sentFile({ ...mine, stickerUrl: other.stickerUrl }));
  const own = await textOf(ada.stickerFile(mine));
  expect(own).not.toBe(sent);
  // An honest copy of the same sticker leads to the same picture as the catalogue's row.
  expect(await textOf(ada.sentFile(mine))).toBe(own);
  expect(await textOf(ada.stickerFile(other))).toBe(sent);
});

test("an announcement's picture is fetched from our own server alone, and keeps its button", async () => {
  const { server, ada } = await adaAlone();
  // Another account uploads the file, and the reply is its address on the test server.
  const address = await (await signUpRaw(server)).read(
    "POST aws/uploadfilesv2",
    formWith("pixels"),
  );
  const conversationId = createChatID(ada.userNumber, OFFICIAL_NUMBERS.marketing);
  const announce = (created: string, path: unknown) =>
    ada.dbService.addMessage({
      conversationId,
      created,
      time: created,
      user: OFFICIAL_NUMBERS.marketing,
      type: EMsgTypes.image,
      content: JSON.stringify({ path, text: "New", action: "OPEN_SETTINGS", button: "Look" }),
    });
  await announce("1", address);
  // The same announcement with an address on a foreign host, which has to stay as it is.
  await announce("2", "https://elsewhere.example/a.jpg");
  await ada.engine.downloadPendingMarketingMessages();

  const read = async () => {
    const rows = await ada.dbService.getMessagebyChatId(conversationId);
    // Sorted by row id, so that the announcements come in the order they were added.
    return rows
      .toSorted((one, other) => one.id - other.id)
      .map(({ content, isMediaDownloaded }) => ({
        ...visualContentOf(content),
        isMediaDownloaded,
      }));
  };
  await eventually(read).toMatchObject([
    { text: "New", action: "OPEN_SETTINGS", buttonText: "Look", isMediaDownloaded: true },
    { path: "https://elsewhere.example/a.jpg", isMediaDownloaded: false },
  ]);
  // After the download the row's path leads to a file on the phone, which has to hold the uploaded
  // text.
  const [{ path = "" } = {}] = await read();
  expect(await ada.device.files.readText(ada.pathFinder(path))).toBe("pixels");
});

test("a tap fetches an official account's voice note that didn't come by itself", async () => {
  const { server, ada } = await adaAlone();
  const address = await (await signUpRaw(server)).read(
    "POST aws/uploadfilesv2",
    formWith("good morning"),
  );
  const user = OFFICIAL_NUMBERS.marketing;
  const conversationId = createChatID(ada.userNumber, user);
  // These fields identify the message, so the same object serves to add it, to read it back and to
  // download it.
  const note = { conversationId, created: "1", time: "1", user };
  await ada.dbService.addMessage({ ...note, type: EMsgTypes.voice, content: address });
  const broken = new TransferError("broken");
  // Only the first download fails. The later one, by the tap, goes through to the real transfer.
  vi.spyOn(ada.device.transfers, "downloadFile").mockRejectedValueOnce(broken);
  await ada.engine.downloadPendingMarketingMessages();
  const stateOf = async () =>
    ada.mediaStateOf(messageFrom(await ada.dbService.getMessagebyCreated(note)));
  // The failure has to be recorded before the tap, or the tap would meet the first attempt still
  // running.
  await eventually(stateOf).toBe("failed");

  const { content } = await ada.downloadMedia(note);
  expect(await ada.device.files.readText(ada.pathFinder(content))).toBe("good morning");
});

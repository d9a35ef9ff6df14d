import { readFile } from "node:fs/promises";
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { createChatID } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import type { Phone } from "../harness";
import { SIZES } from "../harness/browser";
import { toneOf } from "../harness/tone";
import { messageRow, openChat, write } from "../steps/chats";
import { whileClocksStand } from "../steps/clocks";
import { openFriends } from "../steps/friends";
import { bubble, chooseAction, overlay } from "../steps/messageActions";
import { attach, fixture } from "../steps/picking";

/** This file has two pages: a red foot, a web link, a script link and a script; then Japanese without its font. */
const LEASE = fixture("lease.pdf");
/** Its password is "plum". */
const LOCKED = fixture("locked.pdf");

const probeOf = (phone: Phone) => phone.probe<typeof import("../probes/pictures.probe")>();
const viewer = (phone: Phone) => phone.page.getByTestId("modal_DocumentModal");
const button = (within: Locator, name: string) => within.getByRole("button", { name, exact: true });
const file = (name: string, text: string) => ({ name, mimeType: "", buffer: Buffer.from(text) });

async function leaveBy(phone: Phone, name: string): Promise<void> {
  await button(viewer(phone), name).click();
  await viewer(phone).waitFor({ state: "detached" });
}

async function open(phone: Phone, name: string): Promise<void> {
  const ending = name.split(".").at(-1)?.toUpperCase() ?? "";
  await bubble(phone, name).getByText(ending, { exact: true }).click();
}

const colourAtFoot = (canvas: HTMLCanvasElement) => [
  ...(canvas.getContext("2d")?.getImageData(9, canvas.height - 9, 1, 1).data ?? []),
];

test("documents are previewed, sent, read, saved and passed on, and leave nothing behind", async () => {
  const { ada, ben, adas, bens } = await openFriends({
    probe: new URL("../probes/pictures.probe.ts", import.meta.url),
  });
  await openChat(ada, "Ben");
  await write(ada, "The papers");
  await openChat(ben, "Ada");
  await write(ben, "Go on");
  const filesOn = (phone: Phone) => expect.poll(() => probeOf(phone).storedFiles());

  await attach(ada, "Document", file("page.html", "<script>"));
  await ada.sees(/This kind of file can’t be sent/);
  await ada.tap("OK");

  // The person cancels at the question for the password.
  await attach(ada, "Document", LOCKED);
  await ada.sees("Protected file");
  expect(await button(viewer(ada), "Send").count()).toBe(0);
  await leaveBy(ada, "Cancel");
  await filesOn(ada).toEqual([]);

  await attach(ada, "Document", LEASE);
  await viewer(ada).locator("canvas").first().waitFor();
  await viewer(ada).getByRole("switch").click();
  await leaveBy(ada, "Send");
  await open(ben, "lease.pdf");
  const firstPage = viewer(ben).getByRole("region", { name: "Page 1 of 2" });
  expect(await firstPage.locator("canvas").evaluate(colourAtFoot)).toEqual([255, 0, 0, 255]);
  await button(firstPage, "https://example.org/terms").waitFor();
  expect(await firstPage.getByRole("button").count()).toBe(1);
  await viewer(ben).getByText("東京").waitFor();
  const fitted = (await firstPage.boundingBox())?.width ?? 0;
  await ben.tap("Zoom 100%");
  expect((await firstPage.boundingBox())?.width).toBeCloseTo(2 * fitted, 0);

  // Whoever turns the phone goes on reading where they were.
  await ben.tap("Zoom 200%");
  const secondPage = viewer(ben).getByRole("region", { name: "Page 2 of 2" });
  await secondPage.evaluate(async (page) => {
    page.scrollIntoView();
    // The viewer hears of that with the next frame, which a hand doesn't forestall.
    await new Promise(requestAnimationFrame);
  });
  const start = (await secondPage.boundingBox())?.y ?? 0;
  const placeOf = async () => {
    const { y = 0, width = 0 } = (await secondPage.boundingBox()) ?? {};
    return { isKept: Math.abs(y - start) < 5, width };
  };
  for (const size of [SIZES.onItsSide, SIZES.usual]) {
    await ben.page.setViewportSize(size);
    await expect.poll(placeOf).toEqual({ isKept: true, width: 4 * size.width });
  }
  await leaveBy(ben, "Back");
  expect(await ben.page.getByRole("button", { name: "Save", exact: true }).count()).toBe(0);

  // The quote opens the document too, and erasing the message closes it for the reader.
  await chooseAction(ben, "lease.pdf", "Reply");
  await write(ben, "Signed");
  await messageRow(ada, "Signed").getByText("lease.pdf").waitFor();
  await messageRow(ben, "Signed").getByText("lease.pdf").click();
  await overlay(ben).getByRole("button", { name: "lease.pdf" }).click();
  await firstPage.locator("canvas").waitFor();
  await chooseAction(ada, "lease.pdf", "Erase");
  await ada.tap(/everyone/i);
  await viewer(ben).waitFor({ state: "detached" });
  for (const phone of [ada, ben]) await filesOn(phone).toEqual([]);

  // The document's clock starts when it is opened.
  const send = (fileName: string, bytes: Buffer, details = {}) =>
    probeOf(ada).sendFiles(bens, [bytes.toString("base64")], {
      type: EMsgTypes.file,
      imageMetaData: { fileName, fileType: fileName.split(".").at(-1) },
      ...details,
    });
  await send("code.txt", Buffer.from("<b>4711</b>"), { disappearsAfter: 4 });
  await bubble(ben, "code.txt").getByText("Tap to download").click();
  await bubble(ben, "code.txt").getByText("TXT", { exact: true }).waitFor();
  expect(await ben.page.getByRole("timer").count()).toBe(0);
  await whileClocksStand([ada, ben], async () => {
    await open(ben, "code.txt");
    await ben.sees("<b>4711</b>");
  });
  await viewer(ben).waitFor({ state: "detached" });
  for (const phone of [ada, ben]) await filesOn(phone).toEqual([]);

  await send("slip.PDF", await readFile(LOCKED));
  await open(ben, "slip.PDF");
  const password = viewer(ben).getByLabel("Password");
  await password.fill("pear");
  await ben.tap("Confirm");
  await ben.sees(/That isn’t this file’s password/);
  await ben.tap("OK");
  await password.fill("plum");
  await password.press("Enter");
  await viewer(ben).getByText("Pay slip").waitFor();
  await leaveBy(ben, "Back");

  await send("torn.pdf", Buffer.from("%PDF-1.4 and no more"));
  await open(ben, "torn.pdf");
  await ben.sees("This file is damaged and can’t be shown.");
  expect(await button(viewer(ben), "Save").count()).toBe(0);
  await leaveBy(ben, "Back");

  await probeOf(ben).loseFiles();
  await open(ben, "torn.pdf");
  await viewer(ben).getByText("Not on this device").waitFor();
  await leaveBy(ben, "Back");

  // A sound is heard without the right to save it.
  await attach(ada, "Document", { name: "song.m4a", mimeType: "", buffer: toneOf(440, 10) });
  await leaveBy(ada, "Send");
  await open(ben, "song.m4a");
  await button(viewer(ben), "Play voice note").click();
  await viewer(ben).getByText("00:01", { exact: true }).waitFor();
  await leaveBy(ben, "Back");

  // A file without a preview is sent only with the right to save it.
  await attach(ada, "Document", file("Plan for the kitchen and the hall.docx", "Tiles"));
  await button(viewer(ada), "Send").click();
  await ada.sees(/Save to Downloads option/);
  await ada.tap("OK");
  await viewer(ada).getByRole("switch").click();
  await leaveBy(ada, "Send");
  await open(ben, "hall.docx");
  const saving = ben.page.waitForEvent("download");
  await button(viewer(ben), "Save").click();
  const saved = await saving;
  expect(saved.suggestedFilename()).toBe("Plan for the kitchen and the hall.docx");
  expect(await readFile(await saved.path(), "utf8")).toBe("Tiles");
  await leaveBy(ben, "Back");

  await probeOf(ada).sendFiles(bens, ["AQID"], {
    type: EMsgTypes.vemmoMediaFile,
    metaData: { fileName: "Deeds", fileExtension: "pdf" },
    vemmoMeta: "key",
  });
  await bubble(ben, "Deeds.pdf").getByText("Tap to download").click();
  await ben.sees(/This file opens in Vemmo/);
  await ben.tap("OK");
  await bubble(ben, "Deeds.pdf").getByText("Vemmo Encrypted File").click();
  await ben.tap("OK");

  await ben.tap("Forward");
  await ben.page
    .getByTestId(`shareMediaComponent_${createChatID(adas, bens)}`)
    .last()
    .click();
  await button(ben.page.getByTestId("modal_ShareMediaModal"), "Send").click();
  await leaveBy(ben, "Send");
  await ada.page.getByRole("button", { name: "Save", exact: true }).waitFor();
});

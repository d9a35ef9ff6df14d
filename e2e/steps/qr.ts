import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import type { Phone } from "../harness";
import { frontScreen } from "./accounts";

/** A film that a phone's camera sees. Pass `file` when the phone is made. */
export function openFilm() {
  const folder = mkdtempSync(join(tmpdir(), "yarvo-film-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const file = join(folder, "film.mjpeg");
  writeFileSync(file, "");
  return {
    file,
    /** From the next time that the camera is switched on. `phone` draws the scene. */
    async show(phone: Phone, picture: Buffer): Promise<void> {
      writeFileSync(file, await asScene(phone, picture));
    },
  };
}

/** The picture as it lies before a camera: small, askew, on a table. */
async function asScene(phone: Phone, picture: Buffer): Promise<Buffer> {
  const scene = await phone.page.evaluate(async (source) => {
    const image = new Image();
    image.src = `data:;base64,${source}`;
    await image.decode();
    const canvas = Object.assign(document.createElement("canvas"), { width: 1280, height: 720 });
    const context = canvas.getContext("2d");
    if (!context) throw new Error("No canvas");
    context.fillStyle = "#8a7f72";
    context.fillRect(0, 0, 1280, 720);
    context.translate(640, 360);
    context.rotate(0.1);
    const scale = 620 / image.naturalHeight;
    const [width, height] = [image.naturalWidth * scale, 620];
    context.drawImage(image, -width / 2, -height / 2, width, height);
    return canvas.toDataURL("image/jpeg", 0.8);
  }, picture.toString("base64"));
  return Buffer.from(scene.slice(scene.indexOf(",") + 1), "base64");
}

/** From any tab of the home screen to one's own card. */
export async function openOwnCard(phone: Phone): Promise<void> {
  await phone.page.getByTestId("tab_messages").click();
  await phone.page.getByRole("button", { name: "Add contact", exact: true }).first().click();
  await phone.page
    .getByTestId("modal_AddFriendOptions")
    .getByRole("button", { name: /QR/ })
    .click();
  await frontScreen(phone, "QrCode").waitFor();
}

/** The card in front, as its receiver gets it. */
export async function takeCard(phone: Phone): Promise<Buffer> {
  await phone.page.getByTestId("qrCard").waitFor();
  const [card] = await Promise.all([phone.page.waitForEvent("download"), phone.tap("Share")]);
  return readFileSync(await card.path());
}

/** Shares the card in front on a phone with a share sheet, and gives what that is handed. */
export async function shareThroughSheet(phone: Phone) {
  const shared = phone.page.evaluate(
    () =>
      new Promise<{ text?: string; name?: string; type?: string }>((resolve) => {
        const share = async ({ files, text }: ShareData) => {
          Object.assign(navigator, { canShare: undefined });
          resolve({ text, name: files?.[0]?.name, type: files?.[0]?.type });
        };
        Object.assign(navigator, { canShare: () => true, share });
      }),
  );
  await phone.tap("Share");
  return shared;
}

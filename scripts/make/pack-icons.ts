// Draws the icons of the sticker packs: npx tsx scripts/make/pack-icons.ts
import { mkdirSync, writeFileSync } from "node:fs";
import { chromium } from "playwright-core";
import { BUBBLES } from "../../server/seed/stickers/bubbles";
import { CATS } from "../../server/seed/stickers/cats";
import { DAYS } from "../../server/seed/stickers/days";
import { type Sticker, toSvg } from "../../server/seed/stickers/sheet";
import { WORDS } from "../../server/seed/stickers/words";
import { findChromium } from "../browsers.mjs";
import { encodeIndexedPng } from "./indexedPng";

/**
 * The canvas and the encoder must agree on this: 128 × 128 pixels of four bytes make the 65,536
 * bytes that the encoder reads.
 */
const SIDE = 128;
const FOLDER = "server/seed/stickers/icons";
/**
 * A missing sticker is allowed by the type, so that the loop can stop with the name of its pack.
 */
const ICONS: Record<string, Sticker | undefined> = {
  bubbles: BUBBLES.HUG,
  cats: CATS.COOL,
  days: DAYS.CACTUS,
  words: WORDS.OK,
};

mkdirSync(FOLDER, { recursive: true });
const browser = await chromium.launch({ executablePath: findChromium() });
const page = await browser.newPage();
for (const [name, sticker] of Object.entries(ICONS)) {
  if (!sticker) throw new Error(`${name} has no sticker to show`);
  // The function runs inside the page and sees none of this script's variables, so the address and
  // the side go in as arguments. The pixels come back as a plain array of numbers, which can be
  // passed between the two.
  const pixels = await page.evaluate(
    async ([address, side]) => {
      const image = new Image();
      image.src = address;
      // Drawn before it is decoded, the image could leave the canvas empty.
      await image.decode();
      const context = new OffscreenCanvas(side, side).getContext("2d");
      context?.drawImage(image, 0, 0, side, side);
      return Array.from(context?.getImageData(0, 0, side, side).data ?? []);
    },
    [`data:image/svg+xml;base64,${Buffer.from(toSvg(sticker)).toString("base64")}`, SIDE] as const,
  );
  writeFileSync(`${FOLDER}/${name}.png`, encodeIndexedPng(Buffer.from(pixels), SIDE));
}
await browser.close();

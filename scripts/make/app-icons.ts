// Draws the installed app's icons from the vector one: npx tsx scripts/make/app-icons.ts
import { readFileSync } from "node:fs";
import { chromium } from "playwright-core";
import { findChromium } from "../browsers.mjs";

const drawing = readFileSync("public/icons/app-icon.svg").toString("base64");
const browser = await chromium.launch({ executablePath: findChromium() });
for (const size of [192, 512]) {
  // A screenshot takes in the viewport, at one pixel to each CSS pixel by default, so 192 gives a
  // picture of 192 by 192. The image's 100vw fills that width at either size.
  const page = await browser.newPage({ viewport: { width: size, height: size } });
  await page.setContent(
    `<body style="margin:0"><img style="display:block;width:100vw" src="data:image/svg+xml;base64,${drawing}">`,
  );
  await page.screenshot({ path: `public/icons/app-icon-${size}.png` });
}
await browser.close();

/** Draws the avatars, the default pictures and the reactions. The same run gives the same pictures. */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { createAvatar } from "@dicebear/core";
import * as openPeeps from "@dicebear/open-peeps";
import { chromium } from "playwright-core";
import { type AvatarEntry, avatars } from "../../src/core/theme/avatars";
import { findChromium } from "../browsers.mjs";
import { encodeIndexedPng } from "./indexedPng";

const AVATAR_SIDE = 320;
const GROUNDS = ["c9cffb", "ffd9c2", "bfe9dc", "ffe9a8", "f8c9dc", "cee3ff"];
const SKINS = ["f9cfa6", "d08b5b", "edb98a", "ae5d29", "8d5a3b"];
const CLOTHES = ["3e39df", "ffcf77", "1b7a78", "e78276", "96a2f6", "1a62b8", "ffffff"];
const HAIR = ["4a312c", "724133", "a55728", "d6b370"];
/**
 * "smile" stands twice, so it comes up in two of every four steps.
 */
const FACES = ["smile", "calm", "smile", "cute"] as const;
const GLASSES = ["glasses", "glasses2", "glasses3", "glasses4"] as const;
const BEARDS = ["chin", "full", "goatee1", "full3", "moustache2"] as const;
const OBJECTS = ["cat", "rocket", "plant", "bird", "coffee", "planet", "butterfly"];
// biome-ignore format: long and short hair in turn, so that every row of the grid is mixed
const HEADS = [
  "bun", "short4", "cornrows2", "twists", "hijab", "short1", "mediumBangs", "flatTop", "long", "pomp",
  "bantuKnots", "turban", "bangs", "short5", "longCurly", "shaved2", "buns", "hatBeanie", "medium1",
  "dreads2", "grayBun", "short2", "cornrows", "afro", "mediumStraight", "noHair1", "bun2", "short3",
  "longBangs", "grayShort", "medium2", "twists2", "bangs2", "hatHip", "mediumBangs3", "mohawk", "medium3",
] as const;
/**
 * Tested against the name of the head: "short4" and "hatBeanie" match, "longCurly" and "bun"
 * don't.
 */
const MAY_HAVE_BEARD = /^(short|noHair|turban|pomp|flatTop|grayShort|hat)/;

const { resolve } = createRequire(import.meta.url);

/**
 * Picks one item, starting over at the end: index 7 in the six GROUNDS gives ["ffd9c2"]. It stays
 * in a list because `createAvatar` takes lists to choose from, and a list of one leaves it no
 * choice. In a template string such a list reads as its only item.
 */
function cycle<Item>(items: readonly Item[], index: number): Item[] {
  return items.slice(index % items.length).slice(0, 1);
}

function square(content: string): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 256 256">${content}</svg>`;
}

/**
 * The last part of the name is also the folder: "users-three-fill" is read from "fill". A positive
 * `drop` moves the drawing down, a negative one up, in units of the 256-wide square.
 */
function glyph(drawing: string, color: string, scale: number, drop = 0): string {
  const weight = drawing.slice(drawing.lastIndexOf("-") + 1);
  const source = readFileSync(resolve(`@phosphor-icons/core/${weight}/${drawing}.svg`), "utf8");
  // Centres the scaled drawing: at 0.6 it is 153.6 wide, which leaves 51.2 on each side.
  const margin = 128 * (1 - scale);
  const place = `translate(${margin} ${margin + drop}) scale(${scale})`;
  // The outer svg tags go, so that the paths stand directly in the group and take its fill and
  // transform.
  return `<g fill="${color}" transform="${place}">${source.replace(/<\/?svg[^>]*>/g, "")}</g>`;
}

const ground = (color: string) => `<rect width="256" height="256" fill="${color}"/>`;

function drawAvatar({ avatarId, avatarType }: AvatarEntry, index: number): string {
  // The extra step for each round keeps a background colour from returning to the same column.
  const backgroundColor = cycle(GROUNDS, index + Math.floor(index / 12));
  // Objects are chosen by `avatarId`, people by their position in the list.
  if (avatarType === "OBJECT") {
    const drawing = `${cycle(OBJECTS, avatarId)}-duotone`;
    return square(ground(`#${backgroundColor}`) + glyph(drawing, "#1d1a6b", 0.6));
  }
  const head = cycle(HEADS, index);
  const framing =
    avatarType === "FACE"
      ? { scale: 108, translateX: -4, translateY: 6 }
      : { scale: 92, translateX: -2, translateY: 5 };
  // Each probability is 100 or 0, so that nothing is left to chance. Index 5 has the head "short1"
  // and leaves 2 when divided by 3, so it gets a beard, the "full" one; index 2 has "cornrows2"
  // and gets none. Dividing the index before some of the cycles makes those features change more
  // slowly than the head, so they don't all move in step.
  return createAvatar(openPeeps, {
    ...framing,
    backgroundColor,
    head,
    face: cycle(FACES, index + Math.floor(index / 4)),
    skinColor: cycle(SKINS, index),
    clothingColor: cycle(CLOTHES, index),
    headContrastColor: cycle(HAIR, Math.floor(index / 2)),
    accessories: cycle(GLASSES, Math.floor(index / 4)),
    accessoriesProbability: index % 9 === 1 || index % 9 === 6 ? 100 : 0,
    facialHair: cycle(BEARDS, Math.floor(index / 3)),
    facialHairProbability: MAY_HAVE_BEARD.test(`${head}`) && index % 3 === 2 ? 100 : 0,
    maskProbability: 0,
  }).toString();
}

const INK = "#3b2a00";
const line = (path: string) =>
  `<path d="${path}" fill="none" stroke="${INK}" stroke-width="15" stroke-linecap="round"/>`;
const disc = (color: string) => `<circle cx="128" cy="128" r="124" fill="${color}"/>`;
/**
 * Features take the ink colour from the group unless they name a fill of their own, as `line` does
 * with "none".
 */
const face = (features: string) => square(`${disc("#ffcf4d")}<g fill="${INK}">${features}</g>`);
/**
 * The eyes stand 40 to either side of the middle, 128.
 */
const eyes = (y: number) =>
  [88, 168].map((x) => `<ellipse cx="${x}" cy="${y}" rx="14" ry="19"/>`).join("");
const sign = (color: string, drawing: string, drop = 0) =>
  square(disc(color) + glyph(drawing, "#fff", 0.6, drop));

/** Name, side, drawing. */
const PICTURES: [string, number, string][] = [
  ["person", 200, square(ground("#c9cffb") + glyph("user-fill", "#5a5fd6", 0.58, -4))],
  ["group", 159, square(ground("#c9cffb") + glyph("users-three-fill", "#5a5fd6", 0.62))],
  ["like", 192, sign("#4f5bf0", "thumbs-up-fill", -2)],
  ["heart", 192, sign("#ff5050", "heart-fill", 6)],
  ["question", 192, sign("#1b8a87", "question-mark-bold")],
  ["dislike", 369, sign("#e6642a", "thumbs-down-fill", 6)],
  ["smile", 369, face(eyes(100) + line("M78 158q50 56 100 0"))],
  [
    "laugh",
    384,
    face(
      `${line("M66 104q22-30 44 0M146 104q22-30 44 0")}<path d="M62 138h132a66 68 0 0 1-132 0z"/><path d="M74 148h108a54 54 0 0 1-4 16H78a54 54 0 0 1-4-16z" fill="#fff"/>`,
    ),
  ],
  [
    "sad",
    192,
    face(
      `${eyes(108)}${line("M88 190q40-40 80 0")}<path d="M190 128c14 22 20 30 20 40a20 20 0 0 1-40 0c0-10 6-18 20-40z" fill="#3f92ff"/>`,
    ),
  ],
];

/**
 * One page serves for all the drawings, which `writePng` makes one after another.
 */
const browser = await chromium.launch({ executablePath: findChromium(), args: ["--disable-gpu"] });
const page = await browser.newPage();

async function writePng(path: string, side: number, svg: string): Promise<void> {
  // This function runs in the browser and sees none of the variables around it, so the drawing and
  // its side are handed over as an argument.
  const pixels = await page.evaluate(
    async ([source, length]) => {
      const image = new Image();
      // Unescaped, the # of the first colour would end the data and begin the URL's fragment.
      image.src = `data:image/svg+xml,${encodeURIComponent(source)}`;
      // Without this wait the image might not be ready, and `drawImage` would leave the canvas
      // empty.
      await image.decode();
      const context = new OffscreenCanvas(length, length).getContext("2d");
      if (!context) throw new Error("The browser has no canvas");
      context.drawImage(image, 0, 0, length, length);
      const { data } = context.getImageData(0, 0, length, length);
      // The pixels, four bytes each, return as base64 because `evaluate` passes back plain values.
      // `btoa` wants one character for each byte; they are made singly, since spreading 409,600
      // bytes (for a side of 320) into one call could exceed the limit on arguments.
      return btoa(Array.from(data, (byte) => String.fromCharCode(byte)).join(""));
    },
    [svg, side] as const,
  );
  // Resolved from this script, so the working directory doesn't matter.
  const file = new URL(`../../src/assets/${path}`, import.meta.url);
  mkdirSync(new URL(".", file), { recursive: true });
  writeFileSync(file, encodeIndexedPng(Buffer.from(pixels, "base64"), side));
}

// The browser is closed even when a drawing fails.
try {
  // The position decides most of a person's looks, so an entry put in the middle of `avatars`
  // changes the pictures of those after it.
  for (const [index, avatar] of avatars.entries()) {
    await writePng(`avatars/${avatar.avatarName}`, AVATAR_SIDE, drawAvatar(avatar, index));
  }
  for (const [name, side, svg] of PICTURES) await writePng(`art/pictures/${name}.png`, side, svg);
} finally {
  await browser.close();
}

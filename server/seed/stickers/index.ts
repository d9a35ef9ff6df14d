/*
 * Gathers the drawn stickers into packs, each with a stored icon and its pictures under the
 * stickers' own keys. Whether a sticker has `frames` decides its format, Lottie or SVG, and its
 * text is made only when `render` is called.
 */
import { type Picture, storedPng } from "../picture";
import { BUBBLES } from "./bubbles";
import { CATS } from "./cats";
import { DAYS } from "./days";
import { SIDE, type Sticker, toLottie, toSvg } from "./sheet";
import { WORDS } from "./words";

const SIZE = { width: SIDE, height: SIDE };
const ICON_SIDE = 128;

const picture = (sticker: Sticker): Picture =>
  sticker.frames
    ? { ...SIZE, extension: ".json", render: async () => Buffer.from(toLottie(sticker)) }
    : { ...SIZE, extension: ".svg", render: async () => Buffer.from(toSvg(sticker)) };

/** The app shows only pixels for a pack. `scripts/make/pack-icons.ts` draws them. */
const icon = (name: string) =>
  storedPng(new URL(`./icons/${name}.png`, import.meta.url), ICON_SIDE);

/**
 * The name is also the icon's file name, so "cats" needs `icons/cats.png`.
 */
const pack = (name: string, stickers: Record<string, Sticker>) => ({
  icon: icon(name),
  pictures: Object.fromEntries(
    Object.entries(stickers).map(([key, sticker]) => [key, picture(sticker)]),
  ),
});

export const STICKERS = {
  bubbles: pack("bubbles", BUBBLES),
  cats: pack("cats", CATS),
  days: pack("days", DAYS),
  words: pack("words", WORDS),
};

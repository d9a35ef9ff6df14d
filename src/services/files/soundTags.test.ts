/*
 * Builds small sounds byte by byte as strings, stores them with `storeWithoutTags` and compares
 * the stored bytes with those expected. "Ada" stands for a tag's content, so it may survive only
 * where it belongs to the sound. One letter is one byte throughout, which is why codes stay below
 * 256.
 */
import { expect, test } from "vitest";
import { installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { storeWithoutTags } from "./soundTags";

const bytes = (...numbers: number[]) => String.fromCharCode(...numbers);
/**
 * The size is written with seven bits to a byte: 297 letters give 2 and 41, and 2 * 128 + 41 is
 * 297 again.
 */
const id3 = (tags: string) => `ID3\x03\0\0\0\0${bytes(tags.length >> 7, tags.length & 127)}${tags}`;
/**
 * The size counts the tags and this footer of 32 bytes but no header, so "Ada" gives 35. With the
 * flag for a header, 67 bytes have to go.
 */
const ape = (tags: string, flags: string) =>
  `APETAGEX\xd0\x07\0\0${bytes(tags.length + 32)}\0\0\0\x01\0\0\0${flags}${"\0".repeat(8)}`;
const part = (name: string, ...content: string[]) => {
  const all = content.join("");
  return `\0\0${bytes((all.length + 8) >> 8, (all.length + 8) & 255)}${name}${all}`;
};

const FRAMES = "\xff\xfb\x90\xc4 the sound itself, of some length";
const HEADER = part("ftyp", "M4A isom");
const mp4 = (tags: string) =>
  [
    HEADER,
    part(
      "moov",
      part("mvhd", "a"),
      part("trak", part("mdia", "b"), part("udta", tags)),
      part("udta", tags),
    ),
    part("free", tags),
  ].join("");
const NOTHING = "\0".repeat(3);
/**
 * Emptied notes keep their length, so `NOTHING` must be as long as "Ada", or the parts after it
 * would move.
 */
const PLAYED = mp4(NOTHING).replaceAll("udta", "free");

test.each([
  ["an MP3", id3("Ada".repeat(99)) + id3("Ada") + FRAMES, FRAMES],
  [
    "an MP3 with late tags",
    `${FRAMES}Ada${ape("Ada", "\0\0\0\0")}TAGAda${"\0".repeat(122)}`,
    FRAMES,
  ],
  [
    "one whose late tags have two ends",
    `${FRAMES}${ape("Ada", "\0\0\0\xa0")}Ada${ape("Ada", "\0\0\0\x80")}`,
    FRAMES,
  ],
  ["an M4A", mp4("Ada") + part("mdat", "Ada"), PLAYED + part("mdat", "Ada")],
  [
    "an M4A that was cut off",
    mp4("Ada") + part("mdat", "song").slice(0, 10),
    PLAYED + part("mdat", "song").slice(0, 10),
  ],
  ["one whose sound has no size", `${mp4("Ada")}\0\0\0\0mdatsong`, `${PLAYED}\0\0\0\0mdatsong`],
  ["one that ends with a byte too much", `${mp4("Ada")}x`, `${PLAYED}x`],
  ["what nobody knows", "Ada", "Ada"],
  ["a WAV that is called an M4A", "RIFFtags:voice", "RIFFvoice"],
  ["a WAV from a chat", "RIFFtags:voice", "RIFFtags:voice", true],
])(
  "%s keeps its sound, in its place, and loses its tags",
  async (_, tagged, clean, wasVoiceNote?: boolean) => {
    const phone = createMemoryDevice();
    installDevice(phone);
    const file = new Blob([Uint8Array.from(tagged, (letter) => letter.charCodeAt(0))]);
    await storeWithoutTags({ file, wasVoiceNote }, "/cache/sound.m4a");
    const stored = await (await phone.files.read("/cache/sound.m4a")).arrayBuffer();
    expect(bytes(...new Uint8Array(stored))).toBe(clean);
  },
);

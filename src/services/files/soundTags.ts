import { device } from "@/device";

/** Parts of an MP4 that say nothing of how it plays. In free space, old notes may be left. */
const NOTES = ["udta", "meta", "uuid", "free", "skip"];
/** The parts in which notes may lie among others. */
const OPENED = ["moov", "trak"];
/** With what else an MP4 may begin. */
const MP4_STARTS = ["ftyp", "mdat", "wide", ...OPENED, ...NOTES];
/** WAV, OGG, FLAC and WebM. */
const WRITTEN_ANEW = ["RIFF", "RF64", "OggS", "fLaC", "\x1aE\xdf\xa3"];
const ID3_HEADER_BYTES = 10;
const ID3_OF_OLD_BYTES = 128;
const APE_FOOTER_BYTES = 32;

async function read(file: Blob, from: number, length: number) {
  const view = new DataView(await file.slice(from, from + length).arrayBuffer());
  return { view, text: String.fromCharCode(...new Uint8Array(view.buffer)) };
}

/** Each part begins with its size and its name. Players find the sound by its place, so notes are emptied and stay. */
async function withoutNotes(mp4: Blob): Promise<Blob> {
  const kept: BlobPart[] = [];
  for (let at = 0; at < mp4.size; ) {
    const { view, text } = await read(mp4, at, 16);
    const name = text.slice(4, 8);
    const given = text.length < 8 ? 0 : view.getUint32(0);
    const size = given === 1 && text.length === 16 ? Number(view.getBigUint64(8)) : given;
    // One without a size goes on to the end, and so does one that was cut off.
    const part = mp4.slice(at, size >= 8 ? at + size : mp4.size);
    if (OPENED.includes(name)) kept.push(part.slice(0, 8), await withoutNotes(part.slice(8)));
    else if (NOTES.includes(name))
      kept.push(part.slice(0, 4), "free", new Uint8Array(part.size - 8));
    else kept.push(part);
    at += part.size;
  }
  return new Blob(kept);
}

async function withoutId3(file: Blob): Promise<Blob> {
  const { view, text } = await read(file, 0, ID3_HEADER_BYTES);
  if (text.length < ID3_HEADER_BYTES || !text.startsWith("ID3")) return file;
  // Of each byte of the size, seven bits count.
  const size = [6, 7, 8, 9].reduce((sum, at) => sum * 128 + (view.getUint8(at) & 127), 0);
  return withoutId3(file.slice(ID3_HEADER_BYTES + size));
}

/** Those at the end, for older players. */
async function withoutLateTags(file: Blob): Promise<Blob> {
  const id3 = Math.max(0, file.size - ID3_OF_OLD_BYTES);
  const end = (await read(file, id3, 3)).text === "TAG" ? id3 : file.size;
  const { view, text } = await read(file, Math.max(0, end - APE_FOOTER_BYTES), APE_FOOTER_BYTES);
  const hasApe = text.startsWith("APETAGEX");
  const hasHeader = hasApe && view.getUint32(20, true) >= 2 ** 31;
  const ape = hasApe ? view.getUint32(12, true) + (hasHeader ? APE_FOOTER_BYTES : 0) : 0;
  return file.slice(0, Math.max(0, end - ape));
}

/**
 * The same sound without what it says of itself, of its recorder and of the place. It takes no memory and no time,
 * however long the sound is. Undefined for a kind that has to be written anew.
 */
async function withoutTags(file: Blob): Promise<Blob | undefined> {
  const sound = await withoutId3(file);
  const { text } = await read(sound, 0, 8);
  if (WRITTEN_ANEW.includes(text.slice(0, 4))) return undefined;
  return MP4_STARTS.includes(text.slice(4)) ? withoutNotes(sound) : withoutLateTags(sound);
}

/** Stores a sound without the tags that name it and its recorder. An `UnreadableMediaError` says that it is no sound. */
export async function storeWithoutTags(
  { file, wasVoiceNote }: { file: Blob; wasVoiceNote?: boolean | undefined },
  to: string,
  signal?: AbortSignal,
): Promise<void> {
  const clean = await withoutTags(file);
  await device.files.write(to, clean ?? file);
  // What was a voice note was recorded by this app, or has been through here.
  if (!clean && !wasVoiceNote) await device.audio.copyWithoutTags(to, to, signal);
}

/** What a previewed file goes as: a document with its name, or a voice note. */
import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { unlessErased, watchErasures } from "@/core/erasedSince";
import { uuidv4 } from "@/core/helpers/random";
import { device } from "@/device";
import { unlessGone } from "@/messaging/files/localFiles";
import { workingInCache } from "@/services/files/cleanUp";
import { compressAudioSmart } from "@/services/files/compressAudio";
import { getAudioDurationInSeconds } from "@/services/files/sizes";
import { storeWithoutTags } from "@/services/files/soundTags";
import { reading } from "@/services/pickers/choose";
import { EMsgTypes } from "@/wire/enums";
import type { DocumentChoice, DocumentFile } from "./open";

const SIZE = { height: 200, width: 200 };

export function asDocument(
  { fileName, fileType }: DocumentFile,
  { allowDownload }: DocumentChoice,
) {
  const imageMetaData = { ...SIZE, fileName, fileType: fileType.slice(1) };
  return { type: EMsgTypes.file, allowDownload, imageMetaData };
}

async function describeSound(
  sound: string,
  metaData: { metaCompression: object | undefined; isVoiceAltered: boolean | undefined },
) {
  const voiceDuration = await getAudioDurationInSeconds(sound);
  const imageMetaData = { ...SIZE, voiceDuration };
  return { type: EMsgTypes.voice, imageMetaData, metaData };
}

type VoiceNote = Awaited<ReturnType<typeof describeSound>>;

/**
 * Every sound file that goes as a voice note passes here, and leaves its name and its tags behind. It is measured and
 * re-encoded from a path, so `store` finds it in the cache. True if that was true. `isCompressed` makes a rich MP3
 * smaller, for which a slow phone may take a minute. If the chat is erased meanwhile, the sound goes with it.
 */
export function sendAsVoiceNote(
  { file: given, fileType, wasVoiceNote, isVoiceAltered }: DocumentFile,
  store: (note: VoiceNote, sound: string) => Promise<boolean | undefined>,
  { isCompressed = false, chatId = "" } = {},
): Promise<boolean> {
  const isErased = watchErasures(currentUserNumber(), chatId);
  const { files } = device;
  const copy = `${files.folders.cache}/${uuidv4()}${fileType}`;
  let sound = copy;
  return workingInCache(async () => {
    const note = await reading("sound", async (signal) => {
      const file = typeof given === "string" ? await unlessGone(given, files.read(given)) : given;
      await storeWithoutTags({ file, wasVoiceNote }, copy, signal);
      const smaller = isCompressed ? await compressAudioSmart(copy, signal) : undefined;
      sound = smaller?.uri ?? copy;
      return describeSound(sound, { metaCompression: smaller?.metaCompression, isVoiceAltered });
    });
    const storeNote = async () => note && (await store(note, sound)) === true;
    const isStored = note !== undefined && ((await unlessErased(isErased, storeNote)) ?? true);
    const copies = new Set([copy, sound]);
    inBackground("Removing a sound's copies", files.deleteLocalFiles([...copies]));
    return isStored;
  });
}

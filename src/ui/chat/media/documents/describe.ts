/** The message that a previewed file goes as, but for the file. */
import { logFailure } from "@/core/debugLog";
import { getAudioDurationInSeconds } from "@/services/files/sizes";
import { refuse } from "@/services/pickers/choose";
import { EMsgTypes } from "@/wire/enums";
import type { DocumentChoice, DocumentFile } from "./open";

function factsOf({ fileName, fileType }: DocumentFile) {
  return { height: 200, width: 200, fileName, fileType: fileType.slice(1) };
}

export function asDocument(document: DocumentFile, { allowDownload }: DocumentChoice) {
  return { type: EMsgTypes.file, allowDownload, imageMetaData: factsOf(document) };
}

/** Undefined, once the person is told, when it is no sound. */
export async function asVoiceNote(document: DocumentFile, sound: string | Blob) {
  try {
    const voiceDuration = await getAudioDurationInSeconds(sound);
    return { type: EMsgTypes.voice, imageMetaData: { ...factsOf(document), voiceDuration } };
  } catch (error) {
    logFailure("Measuring a sound", error);
    return refuse("AUDIO_NOT_READABLE");
  }
}

/** The message that a previewed file goes as, but for the file. */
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

/** Undefined, once the person is told, when no sound lies at `path`. */
export async function asVoiceNote(document: DocumentFile, path: string) {
  const voiceDuration = await getAudioDurationInSeconds(path).catch(() => undefined);
  if (!voiceDuration) return refuse("AUDIO_NOT_READABLE");
  return { type: EMsgTypes.voice, imageMetaData: { ...factsOf(document), voiceDuration } };
}

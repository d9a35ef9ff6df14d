import { alertService } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { uuidv4 } from "@/core/helpers/random";
import { device } from "@/device";
import { workingInCache } from "@/services/files/cleanUp";
import { compressAudioSmart } from "@/services/files/compressAudio";
import { processing, reading } from "@/services/pickers/choose";
import { openDocumentDirectory, type PickedDocument } from "@/services/pickers/documents";
import { EMsgTypes } from "@/wire/enums";
import { recipientsOf } from "../../preview/sendToChat";
import { loadBubblesFor } from "../../session/bubbleLoaders";
import { mayWrite, sendFile } from "../../session/sending";
import type { ChatSession } from "../../session/types";
import { refusalInChat } from "../../session/voiceRefusal";
import { asDocument, asVoiceNote } from "./describe";
import { previewDocument } from "./open";

/** Sound is measured and re-encoded from a path, so it passes through the cache. */
async function sendSound(session: ChatSession, picked: PickedDocument): Promise<boolean> {
  const copy = `${device.files.folders.cache}/${uuidv4()}${picked.fileType}`;
  let sound = copy;
  const message = await reading("document", async (signal) => {
    await device.files.write(copy, picked.file);
    const smaller = await compressAudioSmart(copy, signal);
    sound = smaller?.uri ?? copy;
    const note = await asVoiceNote(picked, sound);
    return note && { ...note, metaData: { metaCompression: smaller?.metaCompression } };
  });
  const isStored =
    message !== undefined && (await sendFile(session, { ...message, paths: [sound] }));
  const copies = new Set([copy, sound]);
  inBackground("Removing a sound's copies", device.files.deleteLocalFiles([...copies]));
  return isStored;
}

/** Sends a picked file through the preview into the open chat. Never rejects. */
export async function sendDocument(session: ChatSession, picked: PickedDocument): Promise<void> {
  const isVoiceNote = picked.fileType === ".mp3";
  const refusal = isVoiceNote && refusalInChat(session.get());
  if (refusal) return alertService.show(refusal);
  void loadBubblesFor([{ type: isVoiceNote ? EMsgTypes.voice : EMsgTypes.file }]);
  await previewDocument(picked, {
    to: recipientsOf(session),
    isVoiceNote,
    async send(choice) {
      if (!mayWrite(session, { isCovered: true })) return false;
      if (isVoiceNote) return workingInCache(() => sendSound(session, picked));
      const message = { ...asDocument(picked, choice), paths: [picked.file] };
      return processing("document", () => sendFile(session, message));
    },
  });
}

export async function pickDocumentFor(session: ChatSession): Promise<void> {
  const picked = await openDocumentDirectory();
  if (picked) await sendDocument(session, picked);
}

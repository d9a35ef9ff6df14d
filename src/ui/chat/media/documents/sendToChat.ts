import { inBackground } from "@/core/debugLog";
import { uuidv4 } from "@/core/helpers/random";
import { device } from "@/device";
import { processing } from "@/services/pickers/choose";
import { openDocumentDirectory, type PickedDocument } from "@/services/pickers/documents";
import { recipientsOf } from "../../preview/sendToChat";
import { sendFile } from "../../session/sending";
import type { ChatSession } from "../../session/types";
import { asDocument, asVoiceNote } from "./describe";
import { previewDocument } from "./open";

/** Sound is measured from a path, so it passes through the cache. */
async function sendSound(session: ChatSession, picked: PickedDocument): Promise<void> {
  const copy = `${device.files.folders.cache}/${uuidv4()}${picked.fileType}`;
  const message = await processing("document", async () => {
    await device.files.write(copy, picked.file);
    return asVoiceNote(picked, copy);
  });
  if (message) await sendFile(session, { ...message, paths: [copy] });
  inBackground("Removing a sound's copy", device.files.remove(copy));
}

/** From the picker, through the preview, into the open chat. Never rejects. */
export async function pickDocumentFor(session: ChatSession): Promise<void> {
  const picked = await openDocumentDirectory();
  if (!picked) return;
  const isVoiceNote = picked.fileType === ".mp3";
  const choice = await previewDocument(picked, { to: recipientsOf(session), isVoiceNote });
  if (!choice) return;
  if (isVoiceNote) await sendSound(session, picked);
  else await sendFile(session, { ...asDocument(picked, choice), paths: [picked.file] });
}

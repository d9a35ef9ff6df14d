/*
 * Takes a document from the phone's picker through a preview into a chat message.
 * `pickDocumentFor` waits for the choice and passes it to `sendDocument`, which gives the preview
 * a `send` callback. Whether the file is an .mp3 settles the route: a voice note, or a file
 * message.
 */
import { alertService } from "@/core/alerts";
import { processing } from "@/services/pickers/choose";
import { openDocumentDirectory, type PickedDocument } from "@/services/pickers/documents";
import { EMsgTypes } from "@/wire/enums";
import { recipientsOf } from "../../preview/sendToChat";
import { loadBubblesFor } from "../../session/bubbleLoaders";
import { mayWrite, sendFile } from "../../session/sending";
import type { ChatSession } from "../../session/types";
import { refusalInChat } from "../../session/voiceRefusal";
import { asDocument, sendAsVoiceNote } from "./describe";
import { previewDocument } from "./open";

/** Sends a picked file through the preview into the open chat. Never rejects. */
export async function sendDocument(session: ChatSession, picked: PickedDocument): Promise<void> {
  const isVoiceNote = picked.fileType === ".mp3";
  // Only a voice note can be refused at this point, before a preview opens; for other files this
  // is false.
  const refusal = isVoiceNote && refusalInChat(session.get());
  if (refusal) return alertService.show(refusal);
  void loadBubblesFor([{ type: isVoiceNote ? EMsgTypes.voice : EMsgTypes.file }]);
  await previewDocument(picked, {
    to: recipientsOf(session),
    isVoiceNote,
    async send(choice) {
      // Checked on sending and not on opening, since the right to write may go while the preview
      // is up.
      if (!mayWrite(session, { isCovered: true })) return false;
      if (isVoiceNote) {
        return sendAsVoiceNote(
          picked,
          (note, sound) => sendFile(session, { ...note, paths: [sound] }),
          { isCompressed: true, chatId: session.get().chatId },
        );
      }
      const message = { ...asDocument(picked, choice), paths: [picked.file] };
      return processing("document", () => sendFile(session, message));
    },
  });
}

export async function pickDocumentFor(session: ChatSession): Promise<void> {
  // While somebody chooses. If this fails, the preview says so.
  import("./DocumentModal").catch(() => {});
  const picked = await openDocumentDirectory();
  // Without a picked file there is nothing to preview, and it ends here.
  if (picked) await sendDocument(session, picked);
}

import type { DragEvent } from "react";
import { inBackground } from "@/core/debugLog";
import { readDocument } from "@/services/pickers/documents";
import { sendDocument } from "../media/documents/sendToChat";
import { pasteMediaFor } from "../preview/sendToChat";
import type { ChatSession } from "../session/types";

const isPicture = ({ type }: File) => type.startsWith("image/");

/** The pictures together, then one preview for each other file. */
async function sendDropped(session: ChatSession, files: readonly File[]): Promise<void> {
  const pictures = files.filter(isPicture);
  if (pictures.length > 0) await pasteMediaFor(session, pictures);
  for (const file of files) {
    if (isPicture(file)) continue;
    if (file.type.startsWith("video/")) {
      await pasteMediaFor(session, [file]);
      continue;
    }
    const document = readDocument(file);
    if (document) await sendDocument(session, document);
  }
}

/** Files dropped on a chat are for it, unless nothing can be written there: then the app asks for whom. */
export function takeDropped(session: ChatSession, event: DragEvent): void {
  const state = session.get();
  const files = [...event.dataTransfer.files];
  if (files.length === 0 || state.editing || session.kind.footerFace(state) !== "composer") return;
  event.preventDefault();
  inBackground("Sending what was dropped", sendDropped(session, files));
}

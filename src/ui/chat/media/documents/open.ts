/** The ways into the document viewer. It stores nothing itself. */
import { inBackground } from "@/core/debugLog";
import { getFileExtension } from "@/core/helpers/files";
import { pathFinder } from "@/core/media/mediaPaths";
import { askModal } from "@/core/modals";
import { device } from "@/device";
import { mediaStateOf } from "@/messaging/media";
import type { MessageRecord } from "@/wire/records/message";
import { startClock } from "../../bubbles/disappearing/clock";
import { maySave } from "../../preview/currentOffer";
import type { Recipients } from "../../preview/offer";
import { mayPassOn } from "../passOn/saveMedia";
import { needsSaving } from "./kinds";

export interface DocumentFile {
  /** A stored file's path, or one that has just been picked. */
  file: string | Blob;
  fileName: string;
  /** The file's ending, with the dot. */
  fileType: string;
  wasVoiceNote?: boolean | undefined;
  isVoiceAltered?: boolean | undefined;
  fromChat?: string | undefined;
}

export interface DocumentChoice {
  allowDownload: boolean;
}

export interface Sending {
  to: Recipients;
  isVoiceNote: boolean;
  /** Stores the document. The preview closes afterwards, and stays open for another try if it wasn't. */
  send(choice: DocumentChoice): Promise<boolean | undefined>;
}

declare module "@/core/modals" {
  interface ModalProps {
    DocumentModal: DocumentFile & {
      /** With it, the viewer is the preview before sending. */
      sending?: Sending & DocumentChoice & { needsSaving: boolean };
      /** Offers to save what it can't show. */
      canSave?: boolean;
      callBack(): void;
    };
  }
}

async function mustBeSaved({ file, fileType }: Pick<DocumentFile, "file" | "fileType">) {
  const { size = 0 } = (typeof file === "string" ? await device.files.stat(file) : file) ?? {};
  return needsSaving(fileType, size);
}

/** Resolves once the document is stored, or the preview was left. */
export async function previewDocument(document: DocumentFile, sending: Sending): Promise<void> {
  const choice = { allowDownload: await maySave(sending.to) };
  await askModal("DocumentModal", "callBack", {
    ...document,
    sending: { ...sending, ...choice, needsSaving: await mustBeSaved(document) },
  });
}

/** Opening is what starts a disappearing document's clock. */
export async function openDocumentViewer(message: MessageRecord): Promise<void> {
  const isHere = mediaStateOf(message) === "ready";
  const file = isHere ? pathFinder(message.content) : "";
  const fileType = getFileExtension(file);
  const canSave = mayPassOn(message) || (isHere && (await mustBeSaved({ file, fileType })));
  const fileName = message.imageMetaData.fileName ?? "";
  const fromChat = message.conversationId;
  void askModal("DocumentModal", "callBack", { file, fileName, fileType, canSave, fromChat });
  if (isHere) inBackground("Starting a document's clock", startClock(message));
}

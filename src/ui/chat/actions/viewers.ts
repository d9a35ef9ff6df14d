/** A tap on a quoted document hands it to its viewer. */
import { getFileExtension } from "@/core/helpers/files";
import { pathFinder } from "@/core/media/mediaPaths";
import { askModal } from "@/core/modals";
import type { MessageRecord } from "@/wire/records/message";

export function openDocumentViewer({ content, imageMetaData }: MessageRecord): void {
  const url = pathFinder(content, { asDocumentUrl: true });
  void askModal("DocumentModal", "callBack", {
    url,
    fileName: imageMetaData.fileName ?? "",
    fileType: getFileExtension(url),
  });
}

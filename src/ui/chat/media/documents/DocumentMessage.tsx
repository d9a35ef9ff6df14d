import { useEffect } from "react";
import { inBackground } from "@/core/debugLog";
import { getFileExtension } from "@/core/helpers/files";
import { useIsSocketConnected } from "@/core/state/socket";
import { translateText } from "@/core/texts";
import { mediaStateOf } from "@/messaging/media";
import { BubbleFrame } from "../../bubbles/frame/BubbleFrame";
import type { BubbleProps } from "../../bubbles/frame/bubbleProps";
import { SaveAndForward } from "../passOn/SaveAndForward";
import { FileRow } from "./FileRow";
import { type FileKind, kindOf } from "./kinds";
import { openDocumentViewer } from "./open";

/** What is on the phone must open without a connection too, so its viewer is fetched in time. */
function useViewerAtHand(body: FileKind["body"] | undefined): void {
  const isConnected = useIsSocketConnected();
  useEffect(() => {
    if (!isConnected || !body) return;
    // If one of these fails, the tap that opens the viewer says so.
    import("./DocumentModal").catch(() => {});
    if (body === "pdf") import("./pdf/engine").then((pdf) => pdf.keepAtHand()).catch(() => {});
  }, [isConnected, body]);
}

export function DocumentMessage(props: BubbleProps) {
  const { message } = props;
  const isHere = mediaStateOf(message) === "ready";
  // The stored file's ending, which decides how it opens. The name is only the sender's word.
  const fileType = isHere ? getFileExtension(message.content) : "";
  const kind = kindOf(fileType);
  useViewerAtHand(isHere ? kind.body : undefined);

  return (
    <BubbleFrame {...props} look="card" beside={<SaveAndForward message={message} />}>
      <FileRow
        message={message}
        icon="Document-01"
        name={message.imageMetaData.fileName || translateText("DOCUMENT")}
        detail={fileType.slice(1).toUpperCase()}
        onOpen={() => inBackground("Opening a document", openDocumentViewer(message))}
      />
    </BubbleFrame>
  );
}

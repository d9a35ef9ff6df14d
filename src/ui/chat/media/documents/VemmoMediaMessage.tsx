/*
 * Shows an encrypted file as a bubble with a lock, and hands it to the companion app when it is
 * opened. `FileRow` deals with the transfer first, so `open` runs only once that is done.
 */
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { openInCompanion } from "@/messaging/media/companion";
import { addresses } from "@/services/links/addresses";
import { openLink } from "@/services/links/openLink";
import { BubbleFrame } from "../../bubbles/frame/BubbleFrame";
import type { BubbleProps } from "../../bubbles/frame/bubbleProps";
import { FileRow } from "./FileRow";

/** A file that only the companion app can read. */
export function VemmoMediaMessage(props: BubbleProps) {
  const { message } = props;
  // Name and ending are stored apart and joined by a dot below; if one is empty the other stands
  // alone, without a dot.
  const { fileName, fileExtension } = message.metaData;

  function open(): void {
    const store = addresses.companionStorePage;
    // Without a store address there is no fallback to offer, so none is passed.
    const whenMissing = store ? () => openLink(store) : undefined;
    const opened = openInCompanion(message, message.isMessageFor, whenMissing);
    inBackground("Opening the companion app", opened);
  }

  return (
    <BubbleFrame {...props} look="card">
      <FileRow
        message={message}
        icon="lock-closed"
        name={[fileName, fileExtension].filter(Boolean).join(".") || translateText("DOCUMENT")}
        detail={translateText("VEMMO_ENCRYPTED_FILE")}
        onOpen={open}
      />
    </BubbleFrame>
  );
}

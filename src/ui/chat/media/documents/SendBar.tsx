/*
 * The bottom of the preview: the recipients, the send button and, where it makes sense, the switch
 * that allows downloading. The switch changes the choices held by `useSendChoices`, and sending
 * passes the current value to `onSend`. A file that must be saved to be read is held back with an
 * alert while its switch is off.
 */
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { createChatID } from "@/wire/chatId";
import type { Recipients } from "../../preview/offer";
import { AllowDownloadOption } from "../../preview/options/MediaSendOptions";
import { RecipientChips } from "../../preview/PreviewFrame";
import preview from "../../preview/preview.module.css";
import { useSendChoices } from "../../preview/useSendChoices";
import type { DocumentChoice } from "./open";
import styles from "./viewer.module.css";

interface BarProps extends DocumentChoice {
  to: Recipients;
  /** Whoever may not save the file can't read it either. */
  needsSaving: boolean;
  isVoiceNote: boolean;
  onSend(choice: DocumentChoice): void;
}

/**
 * True if each chosen chat is the user's chat with themselves. An empty selection also gives true,
 * and recipients of another kind give false.
 */
function isSharedWithSelfAlone(to: Recipients): boolean {
  // One's own chat has the user's number on both sides.
  const ownChat = createChatID(currentUserNumber(), currentUserNumber());
  return to.kind === "chats" && to.selectedItems.every((chatId) => chatId === ownChat);
}

/**
 * What is left in `remembered` is the earlier download choice, which the switch starts from.
 */
export function SendBar({ to, needsSaving, isVoiceNote, onSend, ...remembered }: BarProps) {
  const opening = { to, bubbleDuration: 0, allowDownload: remembered.allowDownload };
  const { offer, choices, press } = useSendChoices({ ...opening, medium: "DOCUMENT" });
  const { allowDownload } = choices;
  // Without a switch nobody could change the choice, so the check in `send` is tied to it as well.
  const hasSwitch = offer.downloadChoiceOf && !isVoiceNote && !isSharedWithSelfAlone(to);

  function send(): void {
    // A .docx with downloading off stops here and the preview stays open; a .pdf goes through, as
    // it can be read in the viewer.
    if (hasSwitch && !allowDownload && needsSaving) {
      alertService.show(translateText("DOWNLOAD_MUST_BE_ALLOWED"));
    } else {
      onSend({ allowDownload });
    }
  }

  return (
    <>
      {hasSwitch && (
        <AllowDownloadOption
          to={to}
          isForDocument
          isAllowed={allowDownload}
          toggleDownloadOption={(isAllowed) => press({ on: "download", isAllowed })}
        />
      )}
      <footer className={styles.sendBar}>
        <RecipientChips to={to} />
        <IconButton
          name="Send-01"
          size={20}
          label={translateText("SEND")}
          className={preview.send}
          onClick={send}
        />
      </footer>
    </>
  );
}

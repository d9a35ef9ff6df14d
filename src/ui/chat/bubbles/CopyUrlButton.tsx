/*
 * Offers a button that copies the first link of a text to the clipboard and tells the user whether
 * that worked. A text without a link gets neither the button nor the hint.
 */
import { toastFailure } from "@/api/tellFailure";
import { showMessage } from "@/core/alerts";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { Icon } from "@/ui/kit/icons/Icon";
import styles from "./buttons.module.css";

async function copyLink(link: string): Promise<void> {
  try {
    await device.links.setClipboard(link);
    showMessage(translateText("LINK_COPIED"), "neutral");
  } catch (error) {
    toastFailure("Copying a link", error, translateText("COPY_FAILED"));
  }
}

interface CopyUrlProps {
  messageText: string;
  /** From an official account, so it needs no warning. */
  isMarketingMessage: boolean;
}

/** Under a text that holds a link: copies the first one. */
export function CopyUrlButton({ messageText, isMarketingMessage }: CopyUrlProps) {
  // Entry 0 is the whole first match, with or without the regex's `g` flag. No match gives null,
  // which the `?.` turns into undefined for the check below.
  const link = messageText.match(globalState.linkRegex)?.[0];
  if (!link) return null;
  return (
    <>
      <button type="button" className={styles.copyLink} onClick={() => copyLink(link)}>
        <Icon name="Copy-01" size={20} />
        {translateText("COPY_LINK_BUTTON")}
      </button>
      {!isMarketingMessage && <span className={styles.hint}>{translateText("COPY_URL_TEXT")}</span>}
    </>
  );
}

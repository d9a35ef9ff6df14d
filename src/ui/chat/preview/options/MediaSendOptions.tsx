/*
 * Draws the options under a preview: a switch for allowing downloads and a pair of buttons for the
 * quality. The offer decides which of them appear, so there may be neither. Both show the current
 * choices and report through `press`, where allowing downloads also ends view once.
 */
import { lettersOf } from "@/core/helpers/text";
import { translateText } from "@/core/texts";
import { SwitchComponent } from "@/ui/kit/fields/SwitchComponent";
import type { Recipients } from "../offer";
import type { Quality } from "../sendChoices";
import type { Choosing } from "../useSendChoices";
import styles from "./options.module.css";

/**
 * Counted in the pieces that `lettersOf` gives, not in the string's own length.
 */
const LONGEST_NAME = 14;

function downloadLabel(to: Recipients, isForDocument: boolean): string {
  // Several recipients can't be named in one label, so this text takes no name.
  if (to.kind === "chats") return translateText("ALLOW_RECIPIENTS_TO_DOWNLOAD");
  const letters = lettersOf(to.name);
  // The index is that of the 15th letter: a name of 14 letters stays whole, and one of 15 becomes
  // its first 14 and "...".
  const name = letters.slice(0, LONGEST_NAME).join("") + (letters[LONGEST_NAME] ? "..." : "");
  return translateText(
    isForDocument ? "ALLOW_SAVE_DOCUMENT" : "ALLOW_DOWNLOAD_OPTION_TEXT_IN_ONE",
    name,
  );
}

interface DownloadProps {
  to: Recipients;
  isForDocument?: boolean;
  isAllowed: boolean;
  toggleDownloadOption(isAllowed: boolean): void;
}

/**
 * The visible label is hidden from screen readers because the switch carries the same words, which
 * would otherwise be read twice.
 */
export function AllowDownloadOption({ to, isForDocument = false, ...props }: DownloadProps) {
  const label = downloadLabel(to, isForDocument);
  return (
    <div className={styles.download}>
      <span aria-hidden className="grow">
        {label}
      </span>
      <SwitchComponent
        controlled
        label={label}
        defaultValue={props.isAllowed}
        callback={props.toggleDownloadOption}
      />
    </div>
  );
}

/**
 * The medium changes only the wording of the first button. The stored values are the same for
 * photos and videos.
 */
function ChatImageModalCompressionOption({ medium, choices, press }: Choosing) {
  const choice = (quality: Quality, label: string) => (
    <button
      type="button"
      aria-pressed={choices.compressionQuality === quality}
      onClick={() => press({ on: "quality", quality })}
    >
      {label}
    </button>
  );
  return (
    <div className={styles.quality}>
      {choice(
        "COMPRESSED",
        translateText(medium === "VIDEO" ? "COMPRESS_VIDEO" : "COMPRESS_IMAGE"),
      )}
      {choice("ORIGINAL", translateText("ORIGINAL_QUALITY"))}
    </div>
  );
}

export function MediaSendOptions({ choosing }: { choosing: Choosing }) {
  const { to, offer, choices, press } = choosing;
  return (
    <div className={styles.options}>
      {offer.downloadChoiceOf && (
        <AllowDownloadOption
          to={to}
          isAllowed={choices.allowDownload}
          toggleDownloadOption={(isAllowed) => press({ on: "download", isAllowed })}
        />
      )}
      {offer.quality && <ChatImageModalCompressionOption {...choosing} />}
    </div>
  );
}

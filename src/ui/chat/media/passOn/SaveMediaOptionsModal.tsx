/*
 * A sheet that asks where a picture, video or document should be saved: in the app's vault or on
 * the phone. It saves nothing itself, but reports the destination through
 * `optionSelectionCallback` and closes through `callBack`.
 */
import type { PropsOfModal } from "@/core/modals";
import { type TextKey, translateText } from "@/core/texts";
import type { SaveDestination } from "@/services/files/saving";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Icon, type IconName } from "@/ui/kit/icons/Icon";
import { EMsgTypes } from "@/wire/enums";
import styles from "./passOn.module.css";

/**
 * The title and the label of the phone's option, by message type. Types without an entry get the
 * words for an image.
 */
const WORDS = new Map<string, readonly [title: TextKey, toPhone: TextKey]>([
  [EMsgTypes.video, ["VIDEO_SAVE_TEXT", "SAVE_TO_PHOTO_GALLERY"]],
  [EMsgTypes.file, ["DOC_SAVE_TEXT", "SAVE_TO_FILES"]],
]);

export function SaveMediaOptionsModal(props: PropsOfModal<"SaveMediaOptionsModal">) {
  const { messageType, optionSelectionCallback, callBack } = props;
  const [title, toPhone] = WORDS.get(messageType) ?? ["IMAGE_SAVE_TEXT", "SAVE_TO_PHOTO_GALLERY"];

  // Builds one of the two choices; without a `hint` the small second line is left out.
  const option = (destination: SaveDestination, icon: IconName, label: TextKey, hint?: TextKey) => (
    <button
      type="button"
      className={styles.option}
      onClick={() => {
        // The choice is reported first and the sheet closed after it. Cancel calls `callBack`
        // alone, so no destination is reported.
        optionSelectionCallback?.(destination);
        callBack();
      }}
    >
      <Icon name={icon} duotone />
      <span className="grow">
        {translateText(label)}
        {hint && <small className="secondary">{translateText(hint)}</small>}
      </span>
    </button>
  );

  return (
    <div className={styles.sheet}>
      <h2>{translateText(title)}</h2>
      {option("VEMMO", "lock-closed", "SAVE_TO_VEMMO_VAULT", "SECURE_ENCRYPTED_STORAGE")}
      {option("GALLERY", "Save-01", toPhone)}
      <AppButton variant="soft" onClick={() => callBack()}>
        {translateText("CANCEL")}
      </AppButton>
    </div>
  );
}

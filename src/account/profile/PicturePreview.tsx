/*
 * Shows the pending picture if there is one, otherwise the account's own avatar, with a button to
 * remove it. Saving and removing are left to the caller.
 */
import { useState } from "react";
import { corvelService } from "@/core/corvel";
import { translateText } from "@/core/texts";
import { AccountAvatar } from "@/ui/kit/avatar/Avatar";
import { Icon } from "@/ui/kit/icons/Icon";
import styles from "./profile.module.css";

const SIZE = 80;

interface PreviewProps {
  /** The address of the picture that is chosen but not saved. */
  pending: string | undefined;
  disabled: boolean;
  onRemove: () => void;
}

export function PicturePreview({ pending, disabled, onRemove }: PreviewProps) {
  // Read once, on mounting: a later change to the record doesn't show until the component is
  // mounted anew.
  const [user] = useState(() => {
    const { userName, userNumber, imageUrl, thumbLocalUrl } = corvelService.get();
    return { userName, userNumber, imageUrl, thumbLocalUrl };
  });

  // The remove button is for the saved picture only, so a pending one hides it. The key gives each
  // pending picture an img element of its own.
  return (
    <div className={styles.preview}>
      {pending ? (
        <img
          key={pending}
          src={pending}
          alt={translateText("CHOSEN_PICTURE")}
          width={SIZE}
          height={SIZE}
          className={styles.pending}
        />
      ) : (
        <AccountAvatar user={user} size={SIZE} />
      )}
      {!pending && (user.thumbLocalUrl || user.imageUrl) && (
        <button
          type="button"
          aria-label={translateText("REMOVE_PROFILE_PICTURE")}
          disabled={disabled}
          className={styles.remove}
          onClick={onRemove}
        >
          <Icon name="close" size={20} />
        </button>
      )}
    </div>
  );
}

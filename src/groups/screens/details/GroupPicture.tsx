/*
 * Draws a group's picture as a button, with a newly picked photo laid over it. A tap calls
 * `offerPicture`, and a pick travels up through `onPick` and comes back as `picked`, so nothing is
 * stored here.
 */
import { translateText } from "@/core/texts";
import { attempt } from "@/ui/kit/attempt";
import { GroupAvatar } from "@/ui/kit/avatar/Avatar";
import { fullPictureOf } from "@/ui/kit/avatar/avatarRules";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import { useBlobAddress } from "@/ui/kit/useBlobAddress";
import type { ChatDetails } from "@/wire/records/conversation";
import styles from "./details.module.css";
import { offerPicture } from "./picture";
import type { PickedPicture } from "./usePickedPicture";

interface GroupPictureProps {
  group: ChatDetails;
  isAdmin: boolean;
  /**
   * Undefined as long as nothing has been picked; `isSaved` in it only changes how the photo is
   * styled.
   */
  picked: PickedPicture | undefined;
  onPick(photo: Blob | undefined): void;
}

/**
 * For anybody but an admin the button works only if there is a full picture to look at. An admin
 * can tap it even without one, to choose the first.
 */
export function GroupPicture({ group, isAdmin, picked, onPick }: GroupPictureProps) {
  // With nothing picked the hook gets undefined, and without an address the overlay is left out.
  const address = useBlobAddress(picked?.photo);
  return (
    <button
      type="button"
      aria-label={translateText("GROUP_PICTURE")}
      className={styles.picture}
      disabled={!isAdmin && !fullPictureOf(group)}
      onClick={() =>
        attempt("Changing a group's picture", () => offerPicture(group, isAdmin, onPick))
      }
    >
      <GroupAvatar group={group} size={104} />
      {address && (
        <img
          src={address}
          alt={translateText("CHOSEN_PICTURE")}
          className={classNames(styles.picked, picked?.isSaved && styles.saved)}
        />
      )}
      {isAdmin && <Icon name="Cam" size={18} className={styles.camera} />}
    </button>
  );
}

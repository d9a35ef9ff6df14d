/*
 * Lets a person change the profile picture in a modal, from the camera, the library or the
 * avatars. Each of them only sets the pending choice of usePictureChoice, and SET saves it. The
 * hook gets successCallback as its onSaved, so that follows a save, a removal and a plain
 * announcement alike, but not a failure. Going back calls callback and saves nothing.
 */
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Icon } from "@/ui/kit/icons/Icon";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { Avatars } from "./Avatars";
import { PicturePreview } from "./PicturePreview";
import styles from "./profile.module.css";
import { announceProfile, removeProfilePicture } from "./profilePicture";
import { usePictureChoice } from "./usePictureChoice";

declare module "@/core/modals" {
  interface ModalProps {
    /** The opener closes the modal in both. */
    ProfileOptionModal: { callback(): void; successCallback(): void };
  }
}

const PHOTO_SOURCES = [
  { source: "camera", icon: "Cam", label: "CAMERA" },
  { source: "library", icon: "Image-01", label: "PHOTOS" },
] as const;

export function ProfileOptionModal(props: PropsOfModal<"ProfileOptionModal">) {
  // A photo and an avatar land in the same choice, so the later one replaces the earlier.
  const { choice, isBusy, chooseAvatar, choosePhoto, run, save } = usePictureChoice(
    props.successCallback,
  );
  // SET without a choice runs announceProfile and ends in successCallback as a save would. While
  // isBusy holds, the spinner takes the place of SET, so no second save can be started from it.
  return (
    <div className={styles.modal}>
      <SettingHeaderComponent
        hideBorder
        showText
        title={translateText("AVATAR")}
        onBack={props.callback}
      >
        {isBusy ? (
          <ActivityIndicator size={20} className={styles.waiting} />
        ) : (
          <TextButton onClick={() => void (choice ? save(choice) : run(announceProfile))}>
            {translateText("SET")}
          </TextButton>
        )}
      </SettingHeaderComponent>
      <div className={styles.sources}>
        <PicturePreview
          pending={choice?.preview}
          disabled={isBusy}
          onRemove={() => void run(removeProfilePicture)}
        />
        {PHOTO_SOURCES.map(({ source, icon, label }) => (
          <button
            key={source}
            type="button"
            disabled={isBusy}
            className={styles.source}
            onClick={() => void choosePhoto(source)}
          >
            <Icon name={icon} />
            {translateText(label)}
          </button>
        ))}
      </div>
      <h2 className={styles.subtitle}>{translateText("SELECT_YOUR_AVATAR")}</h2>
      <Avatars selectedId={choice?.avatarId} disabled={isBusy} onSelect={chooseAvatar} />
    </div>
  );
}

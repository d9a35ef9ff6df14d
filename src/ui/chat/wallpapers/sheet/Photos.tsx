/*
 * Shows the person's own photos as tiles that can be chosen or deleted, next to a button that
 * picks a new one. It holds no state and reports each action to its caller. dateAdded is the
 * identity throughout: it is the React key and decides which tile is marked, so two entries must
 * not share one. A photo that was just picked is drawn from its blob, a kept one from its file in
 * the wallpaper directory.
 */
import { globalState } from "@/core/globalState";
import { resolveInside } from "@/core/media/mediaPaths";
import { translateText } from "@/core/texts";
import type { OwnPhoto } from "@/services/wallpapers/photos";
import { CachedImageComponent } from "@/ui/kit/avatar/CachedImageComponent";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { takingAway } from "@/ui/kit/gestures/doubleTap";
import { Icon } from "@/ui/kit/icons/Icon";
import { useBlobAddress } from "@/ui/kit/useBlobAddress";
import styles from "./sheet.module.css";

export interface PhotoEntry extends OwnPhoto {
  /** Picked just now. It has no file of its own until it is applied. */
  picked?: Blob;
}

/**
 * A component of its own because useBlobAddress is a hook, and a hook can't be called inside the
 * loop and the condition that draw the tiles.
 */
function Picked({ photo }: { photo: Blob }) {
  return <img alt="" src={useBlobAddress(photo)} />;
}

interface PhotosProps {
  photos: readonly PhotoEntry[];
  /**
   * May be another object than the entry in photos, such as the stored descriptor; an equal
   * dateAdded is enough.
   */
  selected: PhotoEntry | undefined;
  onPick(): void;
  onSelect(photo: PhotoEntry): void;
  onDelete(photo: PhotoEntry): void;
}

export function Photos({ photos, selected, onPick, onSelect, onDelete }: PhotosProps) {
  // With no photos, the empty state carries the only button for picking, and it calls the same
  // onPick.
  if (photos.length === 0) {
    return (
      <EmptyState icon="Image-01" text={translateText("SELECT_PHOTO_TEXT")}>
        <AppButton onClick={onPick}>{translateText("CHOOSE_PHOTO")}</AppButton>
      </EmptyState>
    );
  }
  return (
    <div className={styles.pictures}>
      <button type="button" className={styles.pick} onClick={onPick}>
        <Icon name="plus" />
        {translateText("CHOOSE_PHOTO")}
      </button>
      {photos.map((photo, index) => (
        <div key={photo.dateAdded} className={styles.photo}>
          <button
            type="button"
            aria-label={translateText("PHOTO_NUMBER", index + 1)}
            aria-pressed={photo.dateAdded === selected?.dateAdded}
            className={styles.tile}
            onClick={() => onSelect(photo)}
          >
            {photo.picked ? (
              <Picked photo={photo.picked} />
            ) : (
              <CachedImageComponent
                url={resolveInside(globalState.wallpaperDirectory, photo.fileName)}
              />
            )}
          </button>
          <IconButton
            name="Cross-01"
            size={14}
            label={translateText("DELETE_PHOTO", index + 1)}
            className={styles.delete}
            onClick={takingAway(() => onDelete(photo))}
          />
        </div>
      ))}
    </div>
  );
}

import { translateText } from "@/core/texts";
import type { Photo } from "@/services/pickers/photos";
import { Thumbnail } from "../preview/ThumbnailStrip";
import styles from "./camera.module.css";

const DEEPEST = 4;

/** The newest lies on top, and those under it are turned ever further. */
export function ImageStack({ photos, onPress }: { photos: readonly Photo[]; onPress(): void }) {
  const depthOf = (index: number) => Math.min(photos.length - index - 1, DEEPEST);
  return (
    <button
      type="button"
      aria-label={translateText("SEND_PHOTOS")}
      className={styles.stack}
      data-testid="imageStack_View_1"
      onClick={onPress}
    >
      {photos.map(({ compressed }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: photos are only ever added
        <span key={index} style={{ "--depth": depthOf(index) }}>
          <Thumbnail file={compressed.file} />
        </span>
      ))}
    </button>
  );
}

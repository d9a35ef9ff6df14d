/*
 * Shows an album as a square grid of its first pictures, each a button that opens the viewer at
 * that picture. When there are more than fit, the last tile carries the number of the others.
 */
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { Icon } from "@/ui/kit/icons/Icon";
import { mediaPathsOf } from "@/wire/records/message";
import type { BubbleProps } from "../../bubbles/frame/bubbleProps";
import { openMediaViewer } from "../../bubbles/pictures/openMediaViewer";
import { PhotoThumbnail } from "../../bubbles/pictures/StoredPicture";
import { PictureFrame } from "./PictureFrame";
import styles from "./pictures.module.css";

/** The album's size doesn't follow the number of its pictures, which only the download tells. */
const BOX = { width: 260, height: 260 };
/**
 * The most tiles that the grid shows, whatever the album holds.
 */
const TILES = 4;

function ForwardedTextComponent() {
  return (
    <i className={styles.forwarded}>
      <Icon name="forward" size={14} />
      {translateText("FORWARDED")}
    </i>
  );
}

export function MultiImagesMessage(props: BubbleProps) {
  const { message } = props;
  const paths = mediaPathsOf(message);
  // Nine pictures leave 9 - 4 = 5, shown as "+ 5" on the tile with index 3. With four or fewer
  // this is zero or negative, and no tile gets a mark. The spoken labels still count all nine.
  const more = paths.length - TILES;
  // False for an album that wasn't forwarded, and the frame then gets no heading element.
  const heading = message.metaData.type === "Forwarded" && <ForwardedTextComponent />;

  return (
    <PictureFrame {...props} box={BOX} heading={heading}>
      <div className={styles.grid}>
        {paths.slice(0, TILES).map((path, index) => (
          <button
            key={path}
            type="button"
            aria-label={translateText("PHOTO_OF_PHOTOS", index + 1, paths.length)}
            className={styles.face}
            onClick={() => inBackground("Opening an album", openMediaViewer(message, index))}
          >
            <PhotoThumbnail path={path} fallback={() => <Icon name="eye-off" />} />
            {more > 0 && index === TILES - 1 && <b className={styles.more}>+ {more}</b>}
          </button>
        ))}
      </div>
    </PictureFrame>
  );
}

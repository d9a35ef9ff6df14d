/*
 * Shows a message's first picture, or a video's still, as a small labelled image with a mark for a
 * video or for further pictures.
 */
import { translateText } from "@/core/texts";
import { Icon } from "@/ui/kit/icons/Icon";
import { EMsgTypes } from "@/wire/enums";
import { type MessageRecord, mediaPathsOf } from "@/wire/records/message";
import { ChatVideoThumbnail, PhotoThumbnail } from "../../bubbles/pictures/StoredPicture";
import { isReceivedViewOnce } from "../../bubbles/quote/quoteRules";
import { ViewOnceImageButton } from "../viewOnce/ViewOnceCard";
import styles from "./preview.module.css";
import { ViewOnceSign } from "./ViewOnceSign";

/** A picture, a video or an album away from its chat: in its details, or called up by a quote. */
export function PicturePreview({ message }: { message: MessageRecord }) {
  // This must come before the paths are read: a received view-once message gets a button here in
  // place of its picture.
  if (isReceivedViewOnce(message)) return <ViewOnceImageButton message={message} />;
  // An album of four paths shows the first and "+ 3". A single photo leaves `more` empty and gets
  // no mark.
  const [path = "", ...more] = mediaPathsOf(message);
  const isVideo = message.type === EMsgTypes.video;
  const Picture = isVideo ? ChatVideoThumbnail : PhotoThumbnail;
  return (
    <span
      role="img"
      aria-label={translateText(isVideo ? "VIDEO" : "PHOTO")}
      className={styles.preview}
    >
      <Picture path={path} />
      {(isVideo || more.length > 0) && (
        <b>{isVideo ? <Icon name="Play" size={22} /> : `+ ${more.length}`}</b>
      )}
      <ViewOnceSign message={message} />
    </span>
  );
}

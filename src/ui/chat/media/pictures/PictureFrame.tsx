/*
 * Gives pictures, videos and albums a common bubble around a box whose size the caller fixes. What
 * useDownload returns decides what fills that box: the download card while there is a download to
 * make, the caller's children otherwise. The upload overlay and the view-once sign are laid in the
 * same box in both cases. The caption and the sender then decide whether a foot follows below, or
 * the message's meta is stamped onto the picture itself.
 */
import { type ReactNode, useEffect, useState } from "react";
import { inBackground } from "@/core/debugLog";
import { isSpecialNumber } from "@/core/helpers/people";
import { useIsSocketConnected } from "@/core/state/socket";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { isCaptureExempt } from "@/services/security/screenCapture";
import { classNames, px } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import { BubbleFrame } from "../../bubbles/frame/BubbleFrame";
import type { BubbleProps } from "../../bubbles/frame/bubbleProps";
import { MediaMessageAction } from "../../bubbles/MediaMessageAction";
import { BubbleMeta } from "../../bubbles/marks/BubbleMeta";
import { Caption, captionOf } from "../../bubbles/pictures/Caption";
import { hasStackedAccents } from "../../text/spans";
import { TextInnerComponent } from "../../text/TextInnerComponent";
import { SaveAndForward } from "../passOn/SaveAndForward";
import { DownloadCard } from "../transfer/DownloadCard";
import { UploadOverlay } from "../transfer/UploadOverlay";
import { useDownload } from "../transfer/useDownload";
import type { Size } from "./box";
import styles from "./pictures.module.css";
import { ViewOnceSign } from "./ViewOnceSign";

interface FrameProps extends BubbleProps {
  box: Size;
  /** Above the picture. */
  heading?: ReactNode;
  /** What fills the box once the file is here. */
  children: ReactNode;
}

/** For the support team, who look into a file that won't come. */
function CopyContentButton({ content }: { content: string }) {
  return (
    <button
      type="button"
      aria-label={translateText("COPY")}
      className={styles.copy}
      onClick={() => inBackground("Copying a content", device.links.setClipboard(content))}
    >
      <Icon name="Copy-01" size={14} />
    </button>
  );
}

/** What is on the phone must open without a connection too, so its viewer and the chat's media are fetched in time. */
function useViewerAtHand(): void {
  const isConnected = useIsSocketConnected();
  useEffect(() => {
    // The flag is the effect's dependency, so a bubble mounted offline does its fetching as soon
    // as the connection is there. Modules that are already loaded are not fetched twice.
    if (!isConnected) return;
    // If this fails, the tap that opens them says so.
    import("../viewer/ChatMediaModal").catch(() => {});
    import("../grid/ChatMedia").catch(() => {});
  }, [isConnected]);
}

/** The bubble of a picture, a video or an album: one box through download, upload and showing. */
export function PictureFrame({ box, heading, children, ...place }: FrameProps) {
  // Only the box, heading and children are held back; `place` still contains the message, so
  // BubbleFrame gets the full BubbleProps.
  const { message } = place;
  const download = useDownload(message);
  // useState reads its argument in the first render only, so this stays true after the download is
  // done and the box keeps its arriving class. A bubble mounted with nothing to download doesn't
  // get that class later.
  const [hasWaited] = useState(download !== undefined);
  const caption = captionOf(message, !download);
  const isOfficial = isSpecialNumber(message.user);
  // An official account keeps its foot even with an empty caption, since MediaMessageAction sits
  // there. An ordinary message with an empty caption has no foot, and its BubbleMeta goes into the
  // box.
  const hasFoot = caption !== "" || isOfficial;
  useViewerAtHand();

  // The style depends on the box alone: 260 by 195 gives that width and the ratio 260 / 195,
  // whether the card or the children are inside. Swapping one for the other therefore leaves the
  // list's layout as it was.
  return (
    <BubbleFrame {...place} look="picture" beside={<SaveAndForward message={message} />}>
      {heading}
      <div
        data-testid="mediaBox"
        className={classNames(
          styles.box,
          caption && styles.captioned,
          hasWaited && styles.arriving,
        )}
        style={{ "--width": px(box.width), aspectRatio: `${box.width} / ${box.height}` }}
      >
        {download ? <DownloadCard message={message} download={download} /> : children}
        <UploadOverlay message={message} />
        <ViewOnceSign message={message} />
        {isCaptureExempt() && <CopyContentButton content={message.content} />}
        {!hasFoot && (
          <span className={styles.stamp}>
            <BubbleMeta message={message} isBackgroundApplied />
          </span>
        )}
      </div>
      {hasFoot && (
        <div
          dir="auto"
          className={classNames(styles.caption, hasStackedAccents(caption) && styles.stacked)}
        >
          {isOfficial ? (
            <>
              <TextInnerComponent message={message} content={caption} />
              <MediaMessageAction message={message} />
            </>
          ) : (
            <>
              <Caption text={caption} />
              <BubbleMeta message={message} />
            </>
          )}
        </div>
      )}
    </BubbleFrame>
  );
}

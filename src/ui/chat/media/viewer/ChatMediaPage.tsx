/*
 * Shows one page of the viewer, a picture that can be enlarged or a video with its player, and
 * decides when it counts as seen. The file is mounted while still veiled, because a view-once file
 * must load before the hook can spend it and lift the veil. Once the page is current, loaded,
 * watched and not hidden, the message's clock is started. A tap on the picture goes up to the
 * viewer.
 */
import { type MouseEvent, useEffect, useRef, useState } from "react";
import { inBackground } from "@/core/debugLog";
import { useIsInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { EMsgTypes } from "@/wire/enums";
import { startClock } from "../../bubbles/disappearing/clock";
import { ChatVideoThumbnail, StoredPicture } from "../../bubbles/pictures/StoredPicture";
import { Zoomable } from "../../bubbles/pictures/Zoomable";
import { Absence } from "../pictures/Absence";
import { useViewOnce } from "../viewOnce/useViewOnce";
import type { Page } from "./pages";
import { ShownCaption } from "./ShownCaption";
import { isOnPicture } from "./taps";
import { useIsWatched } from "./useIsWatched";
import { VideoPlayer } from "./VideoPlayer";
import styles from "./viewer.module.css";

interface PageProps {
  page: Page;
  caption: string;
  isCurrent: boolean;
  /** The viewer was opened on this page. */
  isOpening: boolean;
  onTap(): void;
  onPlay(): void;
  onOver(): void;
}

export function ChatMediaPage(props: PageProps) {
  const { page, caption, isCurrent, isOpening, onTap, onPlay, onOver } = props;
  const { message, path } = page;
  // A view-once video gets no thumbnail, which would show a frame before the video is spent.
  const isViewOnce = message.metaData.viewOnce === true;
  const isVideo = message.type === EMsgTypes.video;
  const media = useRef<HTMLDivElement>(null);
  // No video plays during a call, be it left to go on behind the screens.
  const isHeldUp = useIsInCall() && isVideo;
  // A call thus counts as not watching a video. For a received view-once video, this hides it and
  // stops its time too.
  const isWatched = useIsWatched(media) && !isHeldUp;
  const viewOnce = useViewOnce(message, { isWatched, onOver });
  const [isLoaded, setLoaded] = useState(false);
  // All four are needed. A neighbour that has merely loaded ahead isn't seen, nor is a file that
  // is still veiled.
  const isShown = isCurrent && isLoaded && isWatched && !viewOnce.isHidden;

  // Runs again whenever the page is shown anew or gets another message object, so startClock may
  // be called more than once for a message.
  useEffect(() => {
    if (isShown) inBackground("Starting a message’s clock", startClock(message));
  }, [isShown, message]);

  function onLoaded(seconds?: number): void {
    setLoaded(true);
    // A received view-once video of 12 seconds passes 12, which the hook turns into 12000 ms and,
    // with its 5000 ms on top, closes after 17000 ms of watching. A picture passes nothing and
    // gets the 5000 ms alone.
    if (isCurrent) viewOnce.onLoaded(seconds);
  }

  function tap(event: MouseEvent): void {
    if (isOnPicture(event)) onTap();
  }

  return (
    // biome-ignore lint/a11y: a tap only hides the controls, which the keyboard's focus brings back
    <div
      ref={media}
      className={classNames(styles.media, viewOnce.isHidden && styles.veiled)}
      onClick={tap}
    >
      {isVideo ? (
        <>
          {!isViewOnce && <ChatVideoThumbnail path={path} />}
          {isCurrent && (
            <VideoPlayer
              path={path}
              playsAtOnce={isOpening && !viewOnce.isHidden}
              onLoaded={onLoaded}
              // The video was opened, so a disappearing one goes. A view-once video isn't spent by
              // this.
              onUnplayable={() => setLoaded(true)}
              onPlay={onPlay}
            />
          )}
        </>
      ) : (
        <Zoomable isCurrent={isCurrent}>
          <StoredPicture
            path={path}
            alt={translateText("PHOTO")}
            fallback={(reason) => <Absence reason={reason} />}
            onLoad={() => onLoaded()}
          />
        </Zoomable>
      )}
      <ShownCaption text={caption} isCurrent={isCurrent} isOverControls={isVideo} />
    </div>
  );
}

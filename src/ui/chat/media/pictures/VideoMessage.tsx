/*
 * Chooses how a video message is drawn and what a tap on it does. A received view-once video
 * leaves for its own component; the others share PictureFrame, which mounts the face only when
 * there is no download to make. An official account's face plays in the bubble, while the other
 * opens the media viewer. Inline playing runs through a store shared by the bubbles, which holds
 * one message id at most, so starting one video ends the one before.
 */
import { useEffect } from "react";
import { createStore, useStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { isSpecialNumber } from "@/core/helpers/people";
import { useMediaUrl } from "@/core/media/objectUrls";
import { translateText } from "@/core/texts";
import { Icon } from "@/ui/kit/icons/Icon";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import type { BubbleProps } from "../../bubbles/frame/bubbleProps";
import { openMediaViewer } from "../../bubbles/pictures/openMediaViewer";
import { ChatVideoThumbnail } from "../../bubbles/pictures/StoredPicture";
import { isReceivedViewOnce } from "../../bubbles/quote/quoteRules";
import { useChat } from "../../session/context";
import { isWatched } from "../../session/state";
import { useUpload } from "../transfer/useUpload";
import { ViewOnceMessage } from "../viewOnce/ViewOnceMessage";
import { Absence } from "./Absence";
import { boxOf } from "./box";
import { PictureFrame } from "./PictureFrame";
import styles from "./pictures.module.css";

/** The row of the one video that plays inside its bubble. */
const playingInline = createStore<number | undefined>(undefined);

function PlayMark() {
  return (
    <span className={styles.play}>
      <Icon name="Play" size={22} />
    </span>
  );
}

/** An official account's video plays in place, without sound and over and over. */
function InlineVideoComponent({ message }: { message: MessageRecord }) {
  const { path } = visualContentOf(message.content);
  const { url } = useMediaUrl(path);
  const isLooking = useChat(isWatched);
  // With 7 in the store, tapping row 9 sets 9: this turns false in row 7, whose video element goes
  // and whose still and play mark return.
  const isPlaying = useStore(playingInline, (id) => id === message.id);
  const stop = () => playingInline.set(undefined);

  useEffect(() => {
    // Nothing is set up while the chat isn't watched. The cleanup of the watched run does the
    // work: it runs when the chat stops being watched or the bubble unmounts.
    if (!isLooking) return;
    return () => {
      // Another row may have taken over by now. If row 7 unmounts while 9 plays, the ids differ
      // and 9 goes on.
      if (playingInline.get() === message.id) playingInline.set(undefined);
    };
  }, [isLooking, message.id]);

  // The video has to be muted, as browsers hold back autoplay with sound. If it can't play, `stop`
  // clears the store and the still shows again.
  return (
    <button
      type="button"
      aria-label={translateText(isPlaying ? "PAUSE_VIDEO" : "PLAY_VIDEO")}
      className={styles.face}
      onClick={isPlaying ? stop : () => playingInline.set(message.id)}
    >
      <ChatVideoThumbnail path={path} />
      {isPlaying ? (
        <video src={url} autoPlay muted loop playsInline disablePictureInPicture onError={stop} />
      ) : (
        <PlayMark />
      )}
    </button>
  );
}

function VideoTile({ message }: { message: MessageRecord }) {
  const { path } = visualContentOf(message.content);
  const isUploading = useUpload(message) !== undefined;
  const isMissing = useMediaUrl(path).status === "missing";
  // Compressing replaces the file, and the row names the new one a moment later.
  if (isMissing) return !isUploading && <Absence reason="missing" />;
  // While the file goes out a tap does nothing and the play mark is left out, so it can't cover
  // the upload's own ring and cross.
  return (
    <button
      type="button"
      aria-label={translateText("PLAY_VIDEO")}
      className={styles.face}
      onClick={() => isUploading || inBackground("Opening a video", openMediaViewer(message))}
    >
      <ChatVideoThumbnail path={path} />
      {!isUploading && <PlayMark />}
    </button>
  );
}

export function VideoMessage(props: BubbleProps) {
  const { message } = props;
  if (isReceivedViewOnce(message)) return <ViewOnceMessage {...props} />;
  const Face = isSpecialNumber(message.user) ? InlineVideoComponent : VideoTile;
  return (
    <PictureFrame {...props} box={boxOf(message)}>
      <Face message={message} />
    </PictureFrame>
  );
}

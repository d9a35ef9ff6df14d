import { useEffect, useRef, useState } from "react";
import type { CallStream } from "@/device";
import { classNames } from "@/ui/kit/classNames";
import styles from "./pictures.module.css";

interface StreamViewProps {
  stream: CallStream;
  isMirrored?: boolean;
  /** Fills the window only where both are upright, and is shown whole otherwise. */
  isFitted?: boolean;
}

/** The moving picture of a stream. Its sound is the phone's own business. */
export function StreamView({ stream, isMirrored, isFitted }: StreamViewProps) {
  const video = useRef<HTMLVideoElement>(null);
  const [isWide, setWide] = useState(false);
  useEffect(() => {
    if (video.current) stream.attachTo(video.current);
  }, [stream]);
  return (
    <video
      ref={video}
      muted
      playsInline
      autoPlay
      aria-hidden
      tabIndex={-1}
      disablePictureInPicture
      className={classNames(
        styles.video,
        isMirrored && styles.mirrored,
        isFitted && (isWide ? styles.whole : styles.upright),
      )}
      onResize={({ currentTarget: { videoWidth, videoHeight } }) =>
        setWide(videoWidth > videoHeight)
      }
    />
  );
}

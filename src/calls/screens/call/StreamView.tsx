import { useEffect, useRef, useState } from "react";
import type { CallStream } from "@/device";
import { classNames } from "@/ui/kit/classNames";
import styles from "./pictures.module.css";

interface StreamViewProps {
  stream: CallStream;
  isMirrored?: boolean;
  /** A picture that is wider than high is shown whole, as from a computer. */
  fitsWide?: boolean;
}

/** The moving picture of a stream. Its sound is the phone's own business. */
export function StreamView({ stream, isMirrored, fitsWide }: StreamViewProps) {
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
        fitsWide && isWide && styles.whole,
      )}
      onResize={({ currentTarget: { videoWidth, videoHeight } }) =>
        setWide(videoWidth > videoHeight)
      }
    />
  );
}

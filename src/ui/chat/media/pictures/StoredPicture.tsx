import { type ComponentProps, type ReactNode, useEffect, useState } from "react";
import { inBackground } from "@/core/debugLog";
import { pathFinder, stillPathOf } from "@/core/media/mediaPaths";
import { useMediaUrl } from "@/core/media/objectUrls";
import { makeStill } from "./stills";

interface PictureProps extends Omit<ComponentProps<"img">, "src" | "onError"> {
  path: string;
  /** Drawn for a file that is gone, or is no picture. */
  fallback?(reason: "missing" | "unreadable"): ReactNode;
}

/** A picture of the media folder. It draws nothing while it loads: its place is the caller's to hold. */
export function StoredPicture({ path, fallback, alt = "", ...img }: PictureProps) {
  const { status, url } = useMediaUrl(path);
  const [broken, setBroken] = useState<string>();
  if (!url) return status === "missing" && fallback?.("missing");
  if (url === broken) return fallback?.("unreadable");
  return (
    <img
      draggable={false}
      decoding="async"
      {...img}
      alt={alt}
      src={url}
      onError={() => setBroken(url)}
    />
  );
}

function StillMaker({ video, onMade }: { video: string; onMade(video: string): void }) {
  useEffect(() => {
    const making = makeStill(video).then(() => onMade(video));
    inBackground("Making a video's still", making);
  }, [video, onMade]);
  return null;
}

/** The still of a video, made the first time that it is wanted. */
export function ChatVideoThumbnail({ path, ...img }: Omit<PictureProps, "fallback">) {
  const video = pathFinder(path);
  const [tried, setTried] = useState<string>();
  if (!video) return null;
  const isTried = tried === video;
  return (
    <StoredPicture
      {...img}
      key={String(isTried)}
      path={stillPathOf(video)}
      fallback={() => !isTried && <StillMaker video={video} onMade={setTried} />}
    />
  );
}

import { type ComponentProps, type ReactNode, useEffect, useState } from "react";
import { inBackground } from "@/core/debugLog";
import { pathFinder, stillPathOf } from "@/core/media/mediaPaths";
import { useMediaUrl } from "@/core/media/objectUrls";
import { makeStill, STILL_SIDE } from "./stills";

/** A row that only flies past isn't worth the work of a still. */
const LOOKED_AT_MS = 1000;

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
    const making = makeStill("video", video).then(() => onMade(video));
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

function WholePhoto({ onLoad, ...picture }: PictureProps) {
  const [isLarge, setLarge] = useState(false);
  const file = pathFinder(picture.path);
  useEffect(() => {
    if (!isLarge) return;
    const make = () => inBackground("Making a photo's still", makeStill("photo", file));
    const timer = setTimeout(make, LOOKED_AT_MS);
    return () => clearTimeout(timer);
  }, [isLarge, file]);

  return (
    <StoredPicture
      {...picture}
      onLoad={(event) => {
        const { naturalWidth, naturalHeight } = event.currentTarget;
        setLarge(Math.min(naturalWidth, naturalHeight) > STILL_SIDE);
        onLoad?.(event);
      }}
    />
  );
}

/** A photo at the size of a bubble. A large one is drawn whole only until it has a still. */
export function PhotoThumbnail(props: PictureProps) {
  const still = stillPathOf(pathFinder(props.path));
  return <StoredPicture {...props} path={still} fallback={() => <WholePhoto {...props} />} />;
}

import { type ComponentProps, useState } from "react";
import { classNames } from "../classNames";
import { ActivityIndicator } from "../marks/Progress";
import styles from "./Avatar.module.css";
import { useImageSource } from "./useImageSource";

interface CachedImageProps extends Omit<ComponentProps<"img">, "src" | "onError"> {
  url: string | null | undefined;
  /** Shown while nothing else is, and when the picture can't be drawn. */
  defaultSource?: string;
  cacheFolder?: string;
  showLoader?: boolean;
  onError?: (error: unknown) => void;
}

/** Give it a size, so that nothing moves when the picture comes. */
export function CachedImageComponent({
  url,
  defaultSource,
  cacheFolder,
  showLoader,
  onError,
  alt = "",
  className,
  ...img
}: CachedImageProps) {
  const { source, isLoading } = useImageSource(url ?? "", { cacheFolder, onError });
  const [broken, setBroken] = useState<string>();
  // Until a picture has loaded, the browser goes on drawing the one before it.
  const [drawn, setDrawn] = useState(source);
  const shown = source !== broken ? source : undefined;
  const src = shown ?? defaultSource;

  if (!src || (isLoading && showLoader)) {
    return (
      <span className={classNames(styles.placeholder, className)} style={img.style}>
        {isLoading && showLoader && <ActivityIndicator />}
      </span>
    );
  }
  return (
    <img
      draggable={false}
      {...img}
      alt={alt}
      src={src}
      data-loading={isLoading || (shown && shown !== drawn) ? true : undefined}
      className={classNames(styles.image, className)}
      onLoad={(event) => {
        if (!shown) return;
        setDrawn(shown);
        img.onLoad?.(event);
      }}
      onError={() => {
        if (!shown) return;
        setBroken(shown);
        onError?.(new Error("The picture can't be drawn"));
      }}
    />
  );
}

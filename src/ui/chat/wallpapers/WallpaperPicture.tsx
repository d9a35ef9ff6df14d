import type { WallpaperDescriptor } from "@/services/wallpapers/descriptor";
import { lookOf } from "./look";
import { useWallpaperFile } from "./useWallpaperFile";
import styles from "./wallpapers.module.css";

interface WallpaperPictureProps {
  wallpaper: WallpaperDescriptor;
  /** This phone hasn't got the picture, and can't fetch it. */
  onMissing?(): void;
}

/** The screen's own picture shows through until the wallpaper has loaded, or if it is gone. */
export function WallpaperPicture({ wallpaper, onMissing }: WallpaperPictureProps) {
  const { picture, color, shade } = lookOf(wallpaper);
  const source = useWallpaperFile(picture, onMissing);
  return (
    <div
      className={styles.wallpaper}
      style={{
        backgroundColor: color,
        backgroundImage: source && `url("${source}")`,
        "--shade": shade,
      }}
      data-testid="chat_View_1"
    />
  );
}

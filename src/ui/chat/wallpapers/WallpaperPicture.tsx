import type { WallpaperDescriptor } from "@/services/wallpapers/descriptor";
import { lookOf } from "./look";
import { useWallpaperFile } from "./useWallpaperFile";
import styles from "./wallpapers.module.css";

/** The screen's own picture shows through until the wallpaper has loaded, or if it is gone. */
export function WallpaperPicture({ wallpaper }: { wallpaper: WallpaperDescriptor }) {
  const { picture, color, shade } = lookOf(wallpaper);
  const source = useWallpaperFile(picture);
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

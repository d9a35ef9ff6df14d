import { useImageSource } from "@/ui/kit/avatar/useImageSource";
import { useChat } from "../session/context";
import styles from "./overlays.module.css";
import { hasWallpaper, lookOf } from "./wallpaper";

/** The screen's own picture shows through until the wallpaper has loaded, or if it is gone. */
export function ChatWallpaperBackground() {
  const wallpaper = useChat((state) => (hasWallpaper(state) ? state.chatBackground : "default"));
  const look = wallpaper === "default" ? undefined : lookOf(wallpaper);
  const { source } = useImageSource(look?.picture ?? "");
  if (!look) return null;
  return (
    <div
      className={styles.wallpaper}
      style={{
        backgroundColor: look.color,
        backgroundImage: source && `url("${source}")`,
        "--shade": look.shade,
      }}
      data-testid="chat_View_1"
    />
  );
}

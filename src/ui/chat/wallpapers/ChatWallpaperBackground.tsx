import { useMemo } from "react";
import { wallpaperFrom } from "@/services/wallpapers/descriptor";
import { useChat } from "../session/context";
import { hasWallpaper } from "./look";
import { WallpaperPicture } from "./WallpaperPicture";

export function ChatWallpaperBackground() {
  const chosen = useChat((state) => (hasWallpaper(state) ? state.chatBackground : "default"));
  const wallpaper = useMemo(() => wallpaperFrom(chosen), [chosen]);
  return wallpaper && <WallpaperPicture wallpaper={wallpaper} />;
}

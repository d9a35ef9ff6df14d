/*
 * Draws the chosen wallpaper behind a chat, or the default where the chat's state has none. If the
 * picture can't be had, the choice in the session falls back to the default.
 */
import { useMemo } from "react";
import { wallpaperFrom } from "@/services/wallpapers/descriptor";
import { useChat, useChatSession } from "../session/context";
import { hasWallpaper } from "./look";
import { WallpaperPicture } from "./WallpaperPicture";

export function ChatWallpaperBackground() {
  const session = useChatSession();
  const chosen = useChat((state) => (hasWallpaper(state) ? state.chatBackground : "default"));
  // Parsed again only when the choice changes.
  const wallpaper = useMemo(() => wallpaperFrom(chosen), [chosen]);
  // Without the picture, nothing may be coloured for a wallpaper that isn't there.
  const doWithout = () => session.set({ chatBackground: "default" });
  return wallpaper && <WallpaperPicture wallpaper={wallpaper} onMissing={doWithout} />;
}

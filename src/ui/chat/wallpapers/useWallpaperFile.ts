import { useEffect, useEffectEvent, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { mayShowChats } from "@/core/appLock";
import { createReplyGuard } from "@/core/async/lateReplies";
import { logFailure } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { wallpaperFrom } from "@/services/wallpapers/descriptor";
import { openWallpaper } from "@/services/wallpapers/file";
import { lookOf } from "./look";

/** More than the chats that can lie in the stack. */
const REMEMBERED = 8;

/** By path, oldest first. Kept with its picture, which a browser would otherwise read anew for each chat. */
const remembered = new Map<string, HTMLImageElement>();

async function open(path: string): Promise<string> {
  const file = remembered.has(path) ? undefined : await openWallpaper(path);
  const picture = remembered.get(path) ?? new Image();
  if (file && !picture.src) picture.src = URL.createObjectURL(file);
  remembered.set(path, picture);
  for (const [oldPath, { src }] of remembered) {
    if (remembered.size <= REMEMBERED) break;
    remembered.delete(oldPath);
    URL.revokeObjectURL(src);
  }
  return picture.src;
}

/** Else the first chat of a run slides in without the wallpaper of all chats, which then flashes up behind it. */
export async function openWallpaperAhead(): Promise<void> {
  if (!mayShowChats()) return;
  const wallpaper = wallpaperFrom(prefs.globalWallpaper.of(currentUserNumber()).get());
  const path = wallpaper && lookOf(wallpaper).picture;
  if (path) await open(path);
}

/** `undefined` while loading, and for a file that is gone. */
export function useWallpaperFile(
  path: string | undefined,
  onMissing?: () => void,
): string | undefined {
  const [opened, setOpened] = useState<{ path: string; address: string }>();
  const [guard] = useState(createReplyGuard);
  const reportMissing = useEffectEvent(() => onMissing?.());
  useEffect(() => {
    if (!path) return;
    const isWanted = guard.begin();
    open(path).then(
      (address) => isWanted() && setOpened({ path, address }),
      (error: unknown) => {
        logFailure("Opening a wallpaper", error);
        if (isWanted()) reportMissing();
      },
    );
    return guard.cancel;
  }, [path, guard]);
  if (!path) return undefined;
  return opened?.path === path ? opened.address : remembered.get(path)?.src;
}

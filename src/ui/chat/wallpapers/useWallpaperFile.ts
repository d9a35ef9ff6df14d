import { useEffect, useEffectEvent, useState } from "react";
import { createReplyGuard } from "@/core/async/lateReplies";
import { logFailure } from "@/core/debugLog";
import { openWallpaper } from "@/services/wallpapers/file";

/** More than the chats that can lie in the stack. */
const REMEMBERED = 8;

/** Path to object URL, oldest first: a chat that opens again has its wallpaper at once. */
const remembered = new Map<string, string>();

async function open(path: string): Promise<string> {
  const file = await openWallpaper(path);
  const address = remembered.get(path) ?? URL.createObjectURL(file);
  remembered.set(path, address);
  for (const [oldPath, oldAddress] of remembered) {
    if (remembered.size <= REMEMBERED) break;
    remembered.delete(oldPath);
    URL.revokeObjectURL(oldAddress);
  }
  return address;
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
    if (!path || remembered.has(path)) return;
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
  return opened?.path === path ? opened.address : remembered.get(path);
}

import { useEffect, useEffectEvent, useState } from "react";
import { device } from "@/device";
import { isDiskFull } from "@/device/errors";
import { cachePicture, isRemote } from "./imageCache";

/** A few screens' worth of rows. */
const REMEMBERED_PICTURES = 200;

/** Remote address to object URL, oldest first: a row that scrolls back in has its face at once. */
const remembered = new Map<string, string>();

function isFile(url: string): boolean {
  const folders = Object.values(device.files.folders);
  return url.startsWith("file://") || folders.some((folder) => url.startsWith(`${folder}/`));
}

async function openRemote(url: string, cacheFolder?: string): Promise<string> {
  const file = await device.files.read(await cachePicture(url, cacheFolder));
  // Copied into memory: a blob that stands for a file dies when the cache is cleared.
  const picture = new Blob([await file.arrayBuffer()], { type: file.type });
  const source = remembered.get(url) ?? URL.createObjectURL(picture);
  remembered.set(url, source);
  for (const [oldUrl, oldSource] of remembered) {
    if (remembered.size <= REMEMBERED_PICTURES) break;
    remembered.delete(oldUrl);
    URL.revokeObjectURL(oldSource);
  }
  return source;
}

interface SourceOptions {
  cacheFolder?: string;
  onError?: (error: unknown) => void;
}

/**
 * What an `img` can show for a remote address (through the cache), a file of the device, or anything
 * the browser reads by itself. `source` is `undefined` while loading and for a file that is missing.
 */
export function useImageSource(url: string, { cacheFolder, onError }: SourceOptions = {}) {
  const [loaded, setLoaded] = useState<{ url: string; source?: string }>();
  const report = useEffectEvent((error: unknown) => onError?.(error));
  const needsLoading = isRemote(url) || isFile(url);

  useEffect(() => {
    if (!needsLoading) return;
    let isCurrent = true;
    let ownSource: string | undefined;

    async function open(): Promise<string | undefined> {
      if (isRemote(url)) return remembered.get(url) ?? openRemote(url, cacheFolder);
      const file = await device.files.read(url);
      if (isCurrent) ownSource = URL.createObjectURL(file);
      return ownSource;
    }

    open().then(
      (source) => isCurrent && setLoaded({ url, source }),
      (error: unknown) => {
        if (!isCurrent) return;
        // Without a copy, the browser still manages. But whatever else was refused, it would draw, however large it is.
        const mayManage = isRemote(url) && isDiskFull(error);
        setLoaded({ url, source: mayManage ? url : undefined });
        report(error);
      },
    );
    return () => {
      isCurrent = false;
      setLoaded(undefined);
      if (ownSource) URL.revokeObjectURL(ownSource);
    };
  }, [url, cacheFolder, needsLoading]);

  if (!needsLoading) return { source: url || undefined, isLoading: false };
  if (loaded?.url === url) return { source: loaded.source, isLoading: false };
  return { source: remembered.get(url), isLoading: !remembered.has(url) };
}

/** The one way from a stored path to something that an `img`, `video` or `audio` can show. */
import { useMemo, useSyncExternalStore } from "react";
import { device } from "@/device";
import { createStore, type Readable, type Store } from "../createStore";
import { logFailure } from "../debugLog";
import { getFileExtension } from "../helpers/files";
import { resolveShownPath } from "./mediaPaths";

/** An object URL belongs to our origin: a peer's HTML or SVG must never get its own type. */
const INERT_TYPES = new Map([
  [".jpg", "image/jpeg"],
  [".jpeg", "image/jpeg"],
  [".png", "image/png"],
  [".gif", "image/gif"],
  [".webp", "image/webp"],
  [".mp4", "video/mp4"],
  [".mov", "video/mp4"],
  [".webm", "video/webm"],
  [".m4a", "audio/mp4"],
  [".mp3", "audio/mpeg"],
  [".ogg", "audio/ogg"],
  [".wav", "audio/wav"],
  [".pdf", "application/pdf"],
  [".txt", "text/plain"],
]);
const ANY_BYTES = "application/octet-stream";

export type MediaUrl =
  { status: "loading" | "missing"; url?: undefined } | { status: "ready"; url: string };

const LOADING: MediaUrl = { status: "loading" };
const MISSING: MediaUrl = { status: "missing" };

interface Held {
  holders: number;
  state: Store<MediaUrl>;
}

/** A view that is drawn in slices has read the URL already, and holds it only once it stands in the document. */
const DRAWN_WITHIN_MS = 500;

const held = new Map<string, Held>();

async function readInert(file: string): Promise<Blob | undefined> {
  try {
    const content = await device.files.read(file);
    const type = INERT_TYPES.get(getFileExtension(file).toLowerCase()) ?? ANY_BYTES;
    return content.type === type ? content : content.slice(0, content.size, type);
  } catch (error) {
    if (error instanceof DOMException && error.name === "NotFoundError") return undefined;
    const entry = await device.files.stat(file).catch(() => undefined);
    if (entry?.isDirectory === false) logFailure("Opening a media file", error);
    return undefined;
  }
}

function read(file: string, entry: Held): void {
  // Views that show the file as missing go on doing so, or what is drawn in its place could start this anew.
  if (entry.holders === 0) entry.state.set(LOADING);
  void readInert(file).then((content) => {
    if (held.get(file) !== entry || entry.state.get().url) return;
    entry.state.set(content ? { status: "ready", url: URL.createObjectURL(content) } : MISSING);
  });
}

function open(file: string): Held {
  const entry = held.get(file) ?? { holders: 0, state: createStore<MediaUrl>(MISSING) };
  held.set(file, entry);
  lookAgain(file);
  return entry;
}

/** For a file that may have come after all: views that show it as missing then draw it. */
export function lookAgain(file: string): void {
  const entry = held.get(file);
  if (entry?.state.get() === MISSING) read(file, entry);
}

/** For a file that has gone: views that show it learn that it is missing. */
export function revokeMediaUrl(file: string): void {
  const state = held.get(file)?.state;
  held.delete(file);
  const url = state?.get().url;
  if (url) URL.revokeObjectURL(url);
  state?.set(MISSING);
}

/** The URL lives while anybody is subscribed. A path outside the media folders is missing. */
export function mediaUrlOf(path: string | undefined): Readable<MediaUrl> {
  const file = resolveShownPath(path);
  if (!file) return createStore(MISSING);
  let own: Held | undefined;
  return {
    get: () => (own ?? held.get(file))?.state.get() ?? LOADING,
    subscribe(listener) {
      const entry = open(file);
      own = entry;
      entry.holders += 1;
      const unsubscribe = entry.state.subscribe(listener);
      return () => {
        unsubscribe();
        entry.holders -= 1;
        // A view that replaces another keeps its URL.
        setTimeout(() => {
          if (entry.holders === 0 && held.get(file) === entry) revokeMediaUrl(file);
        }, DRAWN_WITHIN_MS);
      };
    },
  };
}

/** `path` is a message's ("Yarvo/1.jpg"), an absolute one or a file URL. */
export function useMediaUrl(path: string | undefined): MediaUrl {
  const source = useMemo(() => mediaUrlOf(path), [path]);
  return useSyncExternalStore(source.subscribe, source.get);
}

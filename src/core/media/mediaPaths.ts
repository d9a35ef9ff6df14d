import { device } from "@/device";
import { globalState } from "../globalState";

const FILE_SCHEME = "file://";

/** Repairs a path that was prefixed twice. */
export function replaceUrlYarvo(path: string): string {
  return path.replace("/Yarvo/Yarvo/", "/Yarvo/").replace("file://file://", FILE_SCHEME);
}

/**
 * The absolute path of `path` inside `folder`, which it may already name in front. `undefined` for
 * the folder itself and for anything that leads out of it.
 */
export function resolveInside(folder: string, path: unknown): string | undefined {
  if (typeof path !== "string") return undefined;
  const plain = path.startsWith(FILE_SCHEME) ? path.slice(FILE_SCHEME.length) : path;
  if (plain.includes("://") || /[\\\p{Cc}]/u.test(plain)) return undefined;

  const segments: string[] = [];
  for (const segment of (plain.startsWith("/") ? plain : `${folder}/${plain}`).split("/")) {
    if (segment === "..") segments.pop();
    else if (segment !== "" && segment !== ".") segments.push(segment);
  }
  const resolved = `/${segments.join("/")}`;
  return resolved.startsWith(`${folder}/`) ? resolved : undefined;
}

/** The path in a received message is the sender's text: it only ever names a media file. */
export function resolveMediaPath(path: unknown): string | undefined {
  const resolved = resolveInside(globalState.directoryUrl, path);
  return resolved && replaceUrlYarvo(resolved);
}

/** In the media folder: pictures of people and groups, as the server has them. */
export const CACHED_PICTURES = "cached_images";
const EXTENSIONS = [".jpg", ".jpeg", ".png", ".webp", ".gif"];

/** Where the copy of a picture lies that avatars have fetched. */
export function getLocalFilePath(url: string, cacheFolder = CACHED_PICTURES): string {
  let hash = 0;
  for (let index = 0; index < url.length; index++) hash = (hash * 31 + url.charCodeAt(index)) | 0;
  const withoutQuery = (text: string) => text.replace(/\?.*/s, "");
  const name = withoutQuery(url.slice(url.lastIndexOf("/") + 1));
  const address = withoutQuery(url).toLowerCase();
  const extension = EXTENSIONS.find((ending) => address.endsWith(ending)) ?? ".jpeg";
  return `${globalState.directoryUrl}/${cacheFolder}/${Math.abs(hash)}_${name}${extension}`;
}

const stillsFolder = () => `${device.files.folders.documents}/YarvoThumbs`;

/** Where the still of a media file lies. It follows from the name, so it can go when the file goes. */
export function stillPathOf(file: string): string {
  return `${stillsFolder()}/${file.slice(file.lastIndexOf("/") + 1)}.jpg`;
}

/** A media file, or the still of one. */
export function resolveShownPath(path: unknown): string | undefined {
  const isAbsolute = typeof path === "string" && path.startsWith("/");
  return resolveMediaPath(path) ?? (isAbsolute ? resolveInside(stillsFolder(), path) : undefined);
}

export interface PathForm {
  /** The file URL inside the media folder instead of the plain path. */
  asDocumentUrl?: boolean;
  /** The two options below are for the app's own absolute paths only: they confine nothing. */
  keepAsGiven?: boolean;
  withFileScheme?: boolean;
}

/** Where a message's file lies; the empty text when `path` names nothing in the media folder. */
export function pathFinder(path: string | null | undefined, form: PathForm = {}): string {
  if (!path) return "";
  if (!form.asDocumentUrl && (form.keepAsGiven || form.withFileScheme)) {
    return replaceUrlYarvo(form.withFileScheme ? FILE_SCHEME + path : path);
  }
  const resolved = resolveMediaPath(path);
  if (!resolved) return "";
  return form.asDocumentUrl ? FILE_SCHEME + resolved : resolved;
}

import { createSharedRuns } from "@/core/async/serial";
import { makeDrawable, PORTRAIT } from "@/core/media/drawable";
import { getLocalFilePath } from "@/core/media/mediaPaths";
import { fetchWhole } from "@/core/server/fetchWhole";
import { device } from "@/device";
import { writeWhole } from "@/device/wholeFile";
import { ExpectedError } from "@/wire/expected";

const DOWNLOAD_DEADLINE_MS = 30_000;

/** The formats whose last bytes show whether all of the file is there. */
const FORMATS = [
  { start: [0xff, 0xd8, 0xff], end: [0xff, 0xd9] },
  { start: [0x89, 0x50, 0x4e], end: [0xae, 0x42, 0x60, 0x82] },
];

const verified = new Set<string>();
const shareDownload = createSharedRuns<boolean>();
const shareLookup = createSharedRuns<string>();

export function isRemote(url: string): boolean {
  return /^https?:\/\//i.test(url);
}

async function holds(part: Blob, expected: readonly number[]): Promise<boolean> {
  const bytes = new Uint8Array(await part.arrayBuffer());
  return expected.every((byte, index) => bytes[index] === byte);
}

async function inspect(file: Blob): Promise<"whole" | "broken" | "unknown"> {
  if (file.size === 0) return "broken";
  for (const { start, end } of FORMATS) {
    if (!(await holds(file.slice(0, start.length), start))) continue;
    return (await holds(file.slice(-end.length), end)) ? "whole" : "broken";
  }
  return "unknown";
}

/** A file that can't be read is incomplete; one of a format without an end mark is taken on trust. */
export async function isImageComplete(path: string): Promise<boolean> {
  if (verified.has(path)) return true;
  const state = await device.files
    .read(path)
    .then(inspect)
    .catch(() => "broken");
  if (state === "whole") verified.add(path);
  return state !== "broken";
}

/** False when the answer is no whole picture. Callers for one target share one download. */
export function downloadToCache(url: string, target: string): Promise<boolean> {
  return shareDownload(target, async () => {
    const response = await fetchWhole(url, DOWNLOAD_DEADLINE_MS);
    if (response.status !== 200) return false;
    const picture = response.body;
    const state = await inspect(picture);
    // A sign-in page of some network also comes with 200, and would stay as a face for good.
    if (state === "broken" || (state === "unknown" && !picture.type.startsWith("image/")))
      return false;
    const drawable = await makeDrawable(picture, PORTRAIT);
    await writeWhole(device.files, target, (part) => device.files.write(part, drawable));
    return true;
  });
}

/** The path of the picture's copy on this device, which is fetched first where need be. */
export function cachePicture(url: string, cacheFolder?: string): Promise<string> {
  const target = getLocalFilePath(url, cacheFolder);
  // Shared as a whole, or one view could delete the copy that another has just fetched.
  return shareLookup(target, async () => {
    if (await device.files.exists(target)) {
      if (await isImageComplete(target)) return target;
      await device.files.remove(target);
    }
    verified.delete(target);
    if (!(await downloadToCache(url, target))) throw new ExpectedError("Failed to download image");
    return target;
  });
}

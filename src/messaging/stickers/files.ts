/** The files of stickers and pack icons. Each is fetched when it is first shown, and then stays. */
import { createSharedRuns } from "@/core/async/serial";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { fetchWhole } from "@/core/server/fetchWhole";
import type { DownloadResult } from "@/db/stickers/stickers";
import { device } from "@/device";
import { TransferError } from "@/device/transfer/types";
import { writeWhole } from "@/device/wholeFile";
import { isMemberOf } from "@/wire/enumeration";
import { EStickerExtension } from "@/wire/enums";
import { isRecord, parseJson } from "@/wire/json";
import type { StickerPackRecord, StickerRecord } from "@/wire/records/sticker";
import { updatePackIcon, updateSticker } from "../chats/stickers";
import { fileNamedBy, locateSticker } from "./address";

const DOWNLOAD_DEADLINE_MS = 60_000;
const PLAIN_NAME = /^[\w-]{1,100}$/;
const TYPES: Record<EStickerExtension, string> = {
  [EStickerExtension.PNG]: "image/png",
  [EStickerExtension.JPG]: "image/jpeg",
  [EStickerExtension.JPEG]: "image/jpeg",
  [EStickerExtension.GIF]: "image/gif",
  [EStickerExtension.SVG]: "image/svg+xml",
  [EStickerExtension.JSON]: "application/json",
  [EStickerExtension.LOTTIE]: "application/json",
};
/** Kept in the row too, which is read anyway. */
const TEXTS: readonly string[] = [EStickerExtension.SVG, EStickerExtension.JSON];

export interface StickerFile {
  name: string;
  ending: string;
  url: string;
  /** The content as its row holds it. */
  text: string;
  /** Stores in the row how a download ended. */
  note?(result: DownloadResult): Promise<void>;
}

/**
 * The file of a message's sticker. Its sender has no say in the catalogue's rows or files, so the
 * file is stored under the name in its address, whatever he calls it.
 */
export function sentFile({ stickerName, extenshion, stickerUrl: url }: StickerRecord): StickerFile {
  const file = (fileNamedBy(url) ?? `${stickerName}${extenshion}`).toLowerCase();
  const end = file.lastIndexOf(".");
  return { name: file.slice(0, end), ending: file.slice(end), url, text: "" };
}

export function stickerFile(sticker: StickerRecord): StickerFile {
  return {
    name: sticker.stickerName,
    ending: sticker.extenshion,
    url: sticker.stickerUrl,
    text: sticker.stickerData,
    note: (result) => updateSticker(sticker.stickerCode, result),
  };
}

export function packIconFile({ packCode, extension, packIcon }: StickerPackRecord): StickerFile {
  return {
    name: packCode,
    ending: extension,
    url: packIcon,
    text: "",
    note: (result) => updatePackIcon(packCode, result),
  };
}

function placeOf({ name, ending }: Pick<StickerFile, "name" | "ending">) {
  if (!PLAIN_NAME.test(name) || !isMemberOf(EStickerExtension, ending)) {
    throw new TransferError("missing");
  }
  return { path: `${globalState.stickersDirectory}/${name}${ending}`, type: TYPES[ending] };
}

/** A sign-in page of some network answers to every address. */
async function isOfType(content: Blob, type: string): Promise<boolean> {
  if (type !== "application/json") return content.type.startsWith("image/");
  return isRecord(parseJson(await content.text()));
}

async function download({ url }: StickerFile, type: string): Promise<Blob> {
  const address = locateSticker(url);
  if (!address) throw new TransferError("missing");
  const { status, body } = await fetchWhole(address, DOWNLOAD_DEADLINE_MS);
  if (status === 404) throw new TransferError("gone");
  if (status !== 200 || !(await isOfType(body, type))) throw new TransferError("broken");
  return body;
}

const saving = createSharedRuns<string>();

/** Keeps a file that is there already. */
export async function saveSticker(name: string, content: Blob, ending: string): Promise<string> {
  const { path } = placeOf({ name, ending });
  return saving(path, async () => {
    if (await device.files.exists(path)) return path;
    await writeWhole(device.files, path, (part) => device.files.write(part, content));
    return path;
  });
}

async function fetchSticker(file: StickerFile, type: string): Promise<Blob> {
  try {
    return await download(file, type);
  } catch (error) {
    const failed = { path: "", data: "", isDownloaded: false, isDownloadFailed: true };
    inBackground("Noting a failed download", Promise.resolve(file.note?.(failed)));
    throw error;
  }
}

async function keep(file: StickerFile, content: Blob): Promise<void> {
  const path = await saveSticker(file.name, content, file.ending);
  const data = TEXTS.includes(file.ending) ? await content.text() : "";
  await file.note?.({ path, data, isDownloaded: true, isDownloadFailed: false });
}

const opening = createSharedRuns<Blob>();

/** Resolves with what to draw, fetched first where need be. Callers for one file share the work. */
export async function openSticker(file: StickerFile): Promise<Blob> {
  const { path, type } = placeOf(file);
  return opening(path, async () => {
    if (await device.files.exists(path)) {
      const kept = file.text ? new Blob([file.text]) : await device.files.read(path);
      return kept.slice(0, kept.size, type);
    }
    const content = await fetchSticker(file, type);
    // Nobody waits for the disk, and a full one doesn't matter here.
    inBackground("Keeping a sticker", keep(file, content));
    return content.slice(0, content.size, type);
  });
}

import { tolerate } from "@/core/debugLog";
import {
  type StickerPackInput,
  type StickerPackRecord,
  toStickerPack,
} from "@/wire/records/sticker";
import { readRows, updateRows, writeAll } from "../engine/execute";
import { insertStatement, updateStatement } from "../engine/statements";
import type { DownloadResult } from "./stickers";

/** The icon may have changed with the pack, so it counts as not downloaded again. */
export function packUpdate(pack: StickerPackInput) {
  const { packId, packCode, ...described } = toStickerPack(pack);
  const icon = { packIconPath: "", packIconData: "", isDownloaded: false, isDownloadFailed: false };
  return updateStatement("stickerPacks", { ...described, ...icon }, { packCode });
}

/** Updates the pack with that code, or stores it when there is none. Never rejects. */
export async function addStickerPack(pack: StickerPackInput): Promise<void> {
  const { packId, ...row } = toStickerPack(pack);
  const insert = insertStatement("stickerPacks", row, { onConflict: "ignore" });
  await tolerate("Storing a sticker pack", writeAll([packUpdate(pack), insert]));
}

/** Makes these the whole list. */
export async function replaceStickerPacks(packs: readonly StickerPackInput[]): Promise<void> {
  const rows = packs.map((pack) => {
    const { packId, ...row } = toStickerPack(pack);
    return insertStatement("stickerPacks", row, { onConflict: "ignore" });
  });
  await writeAll([{ sql: "DELETE FROM stickerPacks" }, ...rows]);
}

/** Null tells the caller to fetch the category's packs from the server. */
export async function getStickerPacksByCategoryCode(
  categoryCode: string,
): Promise<StickerPackRecord[] | null> {
  const sql = "SELECT * FROM stickerPacks WHERE categoryCode = ? ORDER BY packSequence";
  const rows = await tolerate("Reading the sticker packs", readRows(sql, [categoryCode]), []);
  return rows.length > 0 ? rows.map(toStickerPack) : null;
}

export async function updatePackIconDownloadStatus(
  packCode: string,
  { path, data, isDownloaded, isDownloadFailed }: DownloadResult,
): Promise<void> {
  const result = { packIconPath: path, packIconData: data, isDownloaded, isDownloadFailed };
  await updateRows("stickerPacks", result, { packCode });
}

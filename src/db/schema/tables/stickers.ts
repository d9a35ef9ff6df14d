/*
 * Declares four tables: stickers, their categories, their packs, and the sending counts of each
 * account. The first three hold a catalogue without an owner column, while the counts belong to
 * the account in `sentBy`. Rows refer to each other by code or name, with no foreign keys, so the
 * database itself doesn't keep these links whole.
 */
import type {
  StickerCategoryRecord,
  StickerPackRecord,
  StickerRecord,
} from "@/wire/records/sticker";
import { type ColumnsFor, defineTable, STAYS } from "../table";

/**
 * `satisfies` checks the columns against the wire records while the literal SQL types are kept, so
 * a change to a record can show up here as a type error. SQLite lets a UNIQUE column hold many
 * nulls, so rows without a code don't collide. In `sentStickers` both key columns are NOT NULL,
 * which leaves one row for each account and sticker.
 */
export const stickerTables = {
  stickers: defineTable({
    erased: STAYS,
    columns: {
      stickerId: "INTEGER PRIMARY KEY AUTOINCREMENT",
      categoryIcon: "TEXT",
      categoryName: "TEXT",
      stickerCode: "TEXT UNIQUE",
      stickerName: "TEXT",
      stickerUrl: "TEXT",
      extenshion: "TEXT",
      categoryCode: "TEXT",
      stickerPath: "TEXT",
      isDownloaded: "INTEGER DEFAULT 0",
      isDownloadFailed: "INTEGER DEFAULT 0",
      stickerData: "TEXT",
      sentCount: "INTEGER DEFAULT 0",
      lastSent: "TEXT",
      stickerType: "TEXT",
      stickerHeight: "INTEGER",
      stickerWidth: "INTEGER",
      stickerLanguage: "TEXT",
      stickerSequence: "INTEGER DEFAULT 0",
      stickerPackName: "TEXT",
    } satisfies ColumnsFor<StickerRecord>,
    indexes: { byPack: { on: "categoryCode, stickerPackName" } },
  }),

  /** How often each account has sent a sticker. The counts in `stickers` were those of all accounts together. */
  sentStickers: defineTable({
    owner: "sentBy",
    columns: {
      sentBy: "TEXT NOT NULL",
      sentCode: "TEXT NOT NULL",
      timesSent: "INTEGER DEFAULT 0",
      lastSentAt: "TEXT",
    },
    indexes: { byCode: { on: "sentBy, sentCode", unique: true } },
  }),

  stickerCategories: defineTable({
    erased: STAYS,
    columns: {
      categoryId: "INTEGER PRIMARY KEY AUTOINCREMENT",
      categoryIcon: "TEXT",
      categoryName: "TEXT",
      categoryCode: "TEXT UNIQUE",
    } satisfies ColumnsFor<StickerCategoryRecord>,
  }),

  stickerPacks: defineTable({
    erased: STAYS,
    columns: {
      packId: "INTEGER PRIMARY KEY AUTOINCREMENT",
      packIcon: "TEXT",
      packName: "TEXT",
      packCode: "TEXT UNIQUE",
      packIconPath: "TEXT",
      packIconData: "TEXT",
      isDownloaded: "INTEGER DEFAULT 0",
      isDownloadFailed: "INTEGER DEFAULT 0",
      extension: "TEXT",
      categoryCode: "TEXT",
      packSequence: "INTEGER DEFAULT 0",
    } satisfies ColumnsFor<StickerPackRecord>,
  }),
};

/*
 * Keeps the state of the sticker picker: the categories, the chosen one and the shelf of stickers
 * on show. Each choice goes through `open`, which reads a shelf, shows it and stores it as the
 * place to open next time. `reload` reads the categories first and then opens the best match for
 * what was shown before. It runs at the start, when the stickers change and after fetching again.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { createReplyGuard } from "@/core/async/lateReplies";
import { EListners } from "@/core/channels";
import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { messagesService } from "@/messaging";
import { getDailyMessages } from "@/services/server/settings";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { EStickerCategories } from "@/wire/enums";
import type {
  StickerCategoryRecord,
  StickerPackRecord,
  StickerRecord,
} from "@/wire/records/sticker";

interface Shelf {
  category: string;
  /** None among the recent ones. */
  packs: readonly StickerPackRecord[];
  pack?: StickerPackRecord | undefined;
  stickers: readonly StickerRecord[];
}

async function readShelf(category: string, packCode: unknown): Promise<Shelf> {
  if (category === EStickerCategories.RECENT) {
    return { category, packs: [], stickers: await dbService.getRecentStickers() };
  }
  const packs = await messagesService.getStickerPacks(category);
  // An unknown or missing code falls back to the first pack, and a category without packs gives
  // undefined and an empty shelf.
  const pack = packs.find((each) => each.packCode === packCode) ?? packs[0];
  // The pack is found by its code, but its stickers are looked up by its name.
  const stickers = pack ? await dbService.getStickersByCategory(category, pack.packName) : [];
  return { category, packs, pack, stickers };
}

function remember({ category, pack }: Shelf): void {
  prefs.LAST_USED_STICKER_CATEGORY_NAME.set(category);
  // The recent stickers have no pack, so looking at them leaves the last used pack remembered.
  if (pack) prefs.LAST_USED_STICKER_PACK.set({ ...pack });
}

/** What the picker shows. It opens where it was last. */
export function useCatalogue() {
  const [categories, setCategories] = useState<readonly StickerCategoryRecord[]>([]);
  const [shelf, setShelf] = useState<Shelf>();
  const [chosen, setChosen] = useState(() => prefs.LAST_USED_STICKER_CATEGORY_NAME.get());
  const [guard] = useState(createReplyGuard);

  async function open(category: string, packCode?: unknown): Promise<void> {
    // Set before the reading, so that the tab answers the press at once.
    setChosen(category);
    const isWanted = guard.begin();
    const empty = { category, packs: [], stickers: [] };
    const next = await tolerate("Reading the stickers", readShelf(category, packCode), empty);
    // Asked after the wait: a reply that is no longer wanted may neither replace the shelf nor be
    // remembered.
    if (!isWanted()) return;
    setShelf(next);
    remember(next);
  }

  async function reload(): Promise<void> {
    const found = await tolerate(
      "Reading the stickers",
      messagesService.getStickerCategories(),
      [],
    );
    setCategories(found);
    const isStillThere = found.some(({ categoryCode }) => categoryCode === chosen);
    const category = isStillThere ? chosen : EStickerCategories.STATIC;
    // The pack on show goes before the remembered one. If the category had to change, the code is
    // usually not found there and `readShelf` takes the first pack.
    await open(category, shelf?.pack?.packCode ?? prefs.LAST_USED_STICKER_PACK.get()?.packCode);
  }

  // Reads the current state without being a dependency, so the effect doesn't load everything
  // again after each choice.
  const refresh = useEffectEvent(reload);
  useEffect(() => {
    void refresh();
    return guard.cancel;
  }, [guard]);
  useLocalEvent(EListners.stickersChanged, () => void reload());

  return {
    categories,
    chosen,
    shelf,
    openCategory: (code: string) => void open(code),
    openPack: ({ packCode }: StickerPackRecord) => void open(chosen, packCode),
    async fetchAgain(): Promise<void> {
      await getDailyMessages();
      await reload();
    },
  };
}

/*
 * Shows the sticker picker: categories on top, the stickers of one pack in the middle and the
 * icons of the packs below. `useCatalogue` holds all the state, and the parts here only draw it
 * and report presses back to it. The picker ends through `callBack`, which gets the pressed
 * sticker, or nothing from the close button.
 */
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { packIconFile, stickerFile } from "@/messaging/stickers/files";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { EStickerCategories } from "@/wire/enums";
import type { StickerPackRecord, StickerRecord } from "@/wire/records/sticker";
import { nameOfSticker } from "./names";
import styles from "./picker.module.css";
import { StickerCategories } from "./StickerCategories";
import { StickerComponent } from "./StickerComponent";
import { useCatalogue } from "./useCatalogue";

interface NothingProps {
  isRecent: boolean;
  fetchAgain(): Promise<void>;
}

/**
 * An empty shelf of recent stickers gets words alone. Any other empty shelf, including one whose
 * reading failed, also offers to fetch again.
 */
function Nothing({ isRecent, fetchAgain }: NothingProps) {
  if (isRecent) return <p className={styles.nothing}>{translateText("NO_RECENT_STICKERS")}</p>;
  return (
    <div className={styles.nothing}>
      <p>{translateText("STICKERS_NOT_HERE")}</p>
      <TextButton onClick={() => void fetchAgain()}>{translateText("TRY_AGAIN")}</TextButton>
    </div>
  );
}

interface GridProps {
  stickers: readonly StickerRecord[];
  onStickerPress(sticker: StickerRecord): void;
}

/**
 * The sticker's url is the key, so it has to be unique within a shelf. For an empty shelf this
 * still draws its empty grid, below `Nothing`.
 */
function Grid({ stickers, onStickerPress }: GridProps) {
  return (
    <div className={styles.grid} data-testid="stickers_list">
      {stickers.map((sticker) => (
        <button
          key={sticker.stickerUrl}
          type="button"
          aria-label={nameOfSticker(sticker)}
          className={styles.sticker}
          onClick={() => onStickerPress(sticker)}
        >
          <StickerComponent file={stickerFile(sticker)} />
        </button>
      ))}
    </div>
  );
}

interface PacksProps {
  packs: readonly StickerPackRecord[];
  selected: StickerPackRecord | undefined;
  onPackIconTap(pack: StickerPackRecord): void;
}

/**
 * The pressed state follows the pack whose stickers are shown and not the last press, so it moves
 * only once the new shelf is there. While `selected` is undefined, no pack counts as pressed.
 */
function Packs({ packs, selected, onPackIconTap }: PacksProps) {
  return (
    <div className={styles.packs} data-testid="pack_icon_list">
      {packs.map((pack) => (
        <button
          key={pack.packCode}
          type="button"
          aria-label={pack.packName}
          aria-pressed={pack.packCode === selected?.packCode}
          className={styles.pack}
          onClick={() => onPackIconTap(pack)}
        >
          <span className={styles.icon}>
            <StickerComponent file={packIconFile(pack)} />
          </span>
        </button>
      ))}
    </div>
  );
}

export function StickersModal({ callBack }: PropsOfModal<"StickersModal">) {
  // `chosen` changes with the press, while `shelf` follows when its stickers have been read. In
  // between, the marked tab and the grid can belong to different categories.
  const { categories, chosen, shelf, openCategory, openPack, fetchAgain } = useCatalogue();
  // Built from the shelf and not from `chosen`, so the old grid keeps its scroller until the new
  // stickers replace it. Reading the same pack again gives the same key and keeps the scroll
  // position. Before the first shelf both halves read "undefined", and the recent stickers have
  // "undefined" in place of a pack.
  const shownPart = `${shelf?.category} ${shelf?.pack?.packCode}`;
  return (
    <div className={styles.picker}>
      <h2 className="unseen">{translateText("STICKERS")}</h2>
      <div className={styles.bar}>
        <StickerCategories
          categories={categories}
          chosen={chosen}
          setStickerCategory={openCategory}
        />
        <IconButton
          name="Cross-01"
          label={translateText("CLOSE")}
          className={styles.close}
          onClick={() => callBack()}
        />
      </div>
      {/* A new scroller for each pack, so that it starts at its top. */}
      <div key={shownPart} className={styles.scroller}>
        {!shelf && <ActivityIndicator className={styles.nothing} />}
        {shelf?.stickers.length === 0 && (
          <Nothing
            isRecent={shelf.category === EStickerCategories.RECENT}
            fetchAgain={fetchAgain}
          />
        )}
        {shelf && <Grid stickers={shelf.stickers} onStickerPress={callBack} />}
      </div>
      {shelf && shelf.packs.length > 0 && (
        <Packs packs={shelf.packs} selected={shelf.pack} onPackIconTap={openPack} />
      )}
    </div>
  );
}

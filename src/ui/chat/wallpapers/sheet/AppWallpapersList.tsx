/*
 * Draws sticker records as wallpaper tiles, of which the chosen one is marked as pressed. The list
 * holds no state: the selection comes in from the caller, and a press hands the whole record back
 * through setSelectedWallpaper. An empty list becomes a note in place of the tiles.
 */
import { useMemo } from "react";
import { translateText } from "@/core/texts";
import { stickerFile } from "@/messaging/stickers/files";
import { Icon } from "@/ui/kit/icons/Icon";
import type { StickerRecord } from "@/wire/records/sticker";
import { StickerComponent } from "../../stickers/StickerComponent";
import styles from "./sheet.module.css";

interface TileProps {
  wallpaper: StickerRecord;
  /**
   * Counts from 1 and serves only the spoken label.
   */
  number: number;
  isSelected: boolean;
  onPress(): void;
}

function Tile({ wallpaper, number, isSelected, onPress }: TileProps) {
  // A new selection renders the tiles again; the memo hands StickerComponent the same file as long
  // as the record is the same.
  const file = useMemo(() => stickerFile(wallpaper), [wallpaper]);
  return (
    <button
      type="button"
      aria-label={translateText("WALLPAPER_NUMBER", wallpaper.stickerPackName, number)}
      aria-pressed={isSelected}
      className={styles.tile}
      onClick={onPress}
    >
      <StickerComponent file={file} fallback={() => <Icon name="offline" />} />
    </button>
  );
}

interface ListProps {
  appWallpapers: readonly StickerRecord[];
  /**
   * Compared by stickerCode, so it need not be the same object as the row. It may also belong to
   * another list, and then no tile is marked.
   */
  selected: StickerRecord | undefined;
  setSelectedWallpaper(wallpaper: StickerRecord): void;
}

export function AppWallpapersList({ appWallpapers, selected, setSelectedWallpaper }: ListProps) {
  if (appWallpapers.length === 0) {
    return <p className={styles.note}>{translateText("WALLPAPERS_NOT_LOADED")}</p>;
  }
  return (
    <div className={styles.pictures}>
      {appWallpapers.map((wallpaper, index) => (
        <Tile
          key={wallpaper.stickerCode}
          wallpaper={wallpaper}
          number={index + 1}
          isSelected={wallpaper.stickerCode === selected?.stickerCode}
          onPress={() => setSelectedWallpaper(wallpaper)}
        />
      ))}
    </div>
  );
}

/*
 * Lets the person choose a background on one of several tabs and hands the result to callBack. The
 * choices are held here and not in the tabs, so they outlive a change of tab; chosen takes the one
 * that belongs to the open tab, and the button for setting it is disabled without one. Applying a
 * picture first makes sure that it is kept on the phone and calls back only with a finished
 * descriptor. When that fails, the modal stays open with the choice intact.
 */
import { useState } from "react";
import type { PropsOfModal } from "@/core/modals";
import { type TextKey, translateText } from "@/core/texts";
import {
  EWallPaperTypes,
  solidWallpaper,
  type WallpaperDescriptor,
} from "@/services/wallpapers/descriptor";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import type { StickerRecord } from "@/wire/records/sticker";
import { Segments } from "../Segments";
import { AppWallpapersList } from "./AppWallpapersList";
import { keepAppWallpaper, keepOwnPhoto } from "./apply";
import { type PhotoEntry, Photos } from "./Photos";
import { Solids } from "./Solids";
import styles from "./sheet.module.css";
import { usePhotos } from "./usePhotos";

declare module "@/core/modals" {
  interface ModalProps {
    WallpaperSelectionModal: {
      /** Empty for all chats. */
      chatId: string;
      /** What is in force there. */
      stored: WallpaperDescriptor | null;
      appWallpapers: readonly StickerRecord[];
      artWallpapers: readonly StickerRecord[];
      /** Given nothing when the person cancels. */
      callBack(wallpaper?: WallpaperDescriptor): void;
      /**
       * Called as soon as a kept photo is deleted, even if the person then cancels, so that the
       * caller can let go of that file.
       */
      onPhotoRemoved(fileName: string): void;
    };
  }
}

type Tab = "app" | "art" | "solids" | "photos";

const TABS: readonly { key: Tab; text: TextKey }[] = [
  { key: "app", text: "WALLPAPERS" },
  { key: "art", text: "ART" },
  { key: "solids", text: "SOLIDS" },
  { key: "photos", text: "MY_PHOTOS" },
];

export function WallpaperSelectionModal(props: PropsOfModal<"WallpaperSelectionModal">) {
  const { chatId, stored, appWallpapers, artWallpapers, callBack } = props;
  // Opens on the app wallpapers, whatever kind is in force.
  const [tab, setTab] = useState<Tab>("app");
  const [solid, selectSolid] = useState(stored?.solidColor ?? "");
  // The descriptor holds a file name and not the sticker record, so the record is looked up by
  // name, once, when the modal opens. Without a match no picture is chosen at first.
  const [wallpaper, selectWallpaper] = useState(() =>
    appWallpapers.find(({ stickerName }) => stickerName === stored?.fileName),
  );
  // A stored own photo starts as the choice. It has no picked blob, so setting it again reuses its
  // file.
  const [photo, selectPhoto] = useState<PhotoEntry | undefined>(
    stored?.type === EWallPaperTypes.Image ? stored : undefined,
  );
  const { photos, pick, remove } = usePhotos(props.onPhotoRemoved);

  async function pickPhoto(): Promise<void> {
    const picked = await pick();
    // Cancelling the picker leaves the earlier choice alone.
    if (picked) selectPhoto(picked);
  }

  async function deletePhoto(unwanted: PhotoEntry): Promise<void> {
    const isGone = await remove(unwanted);
    // Deleting another photo keeps the choice. Deleting the chosen one must clear it, or the modal
    // could still apply a photo that is no longer listed.
    if (isGone && unwanted.dateAdded === photo?.dateAdded) selectPhoto(undefined);
  }

  // App and art wallpapers share one choice, so choosing on one of these tabs replaces what was
  // chosen on the other.
  const chosen = { app: wallpaper, art: wallpaper, solids: solid, photos: photo }[tab];

  async function apply(): Promise<void> {
    // A colour needs no file, so there is nothing to keep or to wait for.
    if (tab === "solids") return callBack(solidWallpaper(solid));
    const kept = await (tab === "photos"
      ? photo && keepOwnPhoto(photo, chatId)
      : wallpaper && keepAppWallpaper(wallpaper));
    // The keeping functions yield undefined once they have told the person of a failure; without a
    // call back the modal stays open for another try.
    if (kept) callBack(kept);
  }

  const list = (rows: readonly StickerRecord[]) => (
    <AppWallpapersList
      appWallpapers={rows}
      selected={wallpaper}
      setSelectedWallpaper={selectWallpaper}
    />
  );

  return (
    <div className={styles.modal}>
      <SettingHeaderComponent
        hideBorder
        showText
        title={translateText("BACKGROUND")}
        onBack={() => callBack()}
      >
        <TextButton disabled={!chosen} onClick={() => void apply()}>
          {translateText("SET")}
        </TextButton>
      </SettingHeaderComponent>
      <Segments
        label={translateText("BACKGROUND")}
        className={styles.tabs}
        segments={TABS}
        selected={tab}
        onSelect={(key) => setTab(key)}
      />
      <div key={tab} className={styles.page}>
        {tab === "app" && list(appWallpapers)}
        {tab === "art" && (
          <>
            <p className={styles.note}>{translateText("ART_WALLPAPERS_DESCRIPTION")}</p>
            {list(artWallpapers)}
            <p className={styles.note}>
              {translateText("ART_WALLPAPERS_RIGHTS_NOTICE", new Date().getFullYear())}
            </p>
          </>
        )}
        {tab === "solids" && <Solids selectedSolid={solid} setSelectedSolid={selectSolid} />}
        {tab === "photos" && (
          <Photos
            photos={photos}
            selected={photo}
            onPick={() => void pickPhoto()}
            onSelect={selectPhoto}
            onDelete={(unwanted) => void deletePhoto(unwanted)}
          />
        )}
      </div>
    </div>
  );
}

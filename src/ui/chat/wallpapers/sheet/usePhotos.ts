/*
 * Keeps the list of own photos for the selection sheet and offers picking and deleting on it. The
 * kept photos are read once on mounting, while a picked one lives only in this state, as a blob,
 * until it is applied elsewhere. Both actions return what the caller needs to bring its selection
 * in line with the list.
 */
import { useEffect, useState } from "react";
import { alertService } from "@/core/alerts";
import { inBackground, logFailure } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { browseImages } from "@/services/pickers/photos";
import { ownPhotos, removePhoto, usesOf } from "@/services/wallpapers/photos";
import type { PhotoEntry } from "./Photos";

/** Enough for any phone's screen. */
const LONGEST_SIDE = 2400;

/** The photos on offer: at most one that was picked and not yet applied, and it comes first. */
export function usePhotos(onRemoved: (fileName: string) => void) {
  const [photos, setPhotos] = useState<PhotoEntry[]>([]);
  useEffect(() => inBackground("Reading the own wallpapers", ownPhotos().then(setPhotos)), []);

  return {
    photos,

    async pick(): Promise<PhotoEntry | undefined> {
      const picture = await browseImages({ cropping: true, longestSide: LONGEST_SIDE });
      if (!picture) return undefined;
      // The time serves as identity and as file name: a clock at 1700 gives the dateAdded "1700"
      // and the name "1700.jpg".
      const dateAdded = String(getAccurateTime());
      const entry = { dateAdded, fileName: `${dateAdded}.jpg`, picked: picture.file };
      // Puts the new photo first and drops an earlier picked one. From picked A and kept B,
      // picking C gives C and B.
      setPhotos((last) => [entry, ...last.filter(({ picked }) => !picked)]);
      return entry;
    },

    /** Asks first when the photo is in force somewhere. False when it stays. */
    async remove(photo: PhotoEntry): Promise<boolean> {
      // A picked photo has no file and can't be in force yet, so it leaves the list without a
      // question and without a call to onRemoved.
      if (!photo.picked) {
        try {
          const uses = await usesOf(photo);
          const isInForce = uses.forAll || uses.chatIds.length > 0;
          const question = {
            message: translateText("DELETE_WALLPAPER_ALERT"),
            confirmText: translateText("CONFIRM"),
          };
          // Declining ends here, before the file, the caller or the list is touched.
          if (isInForce && !(await alertService.ask(question))) return false;
          await removePhoto(photo, uses);
        } catch (error) {
          logFailure("Removing an own wallpaper", error);
        }
        onRemoved(photo.fileName);
      }
      setPhotos((last) => last.filter(({ dateAdded }) => dateAdded !== photo.dateAdded));
      return true;
    },
  };
}

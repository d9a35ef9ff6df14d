import { useState } from "react";
import { attempt } from "@/ui/kit/attempt";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";
import { savePicture } from "./picture";

/** The photo that an admin has picked for the group. It covers the old one until the group's own has come. */
export interface PickedPicture {
  photo: Blob;
  isSaved: boolean;
}

export function usePickedPicture(groupId: string) {
  const [picked, setPicked] = useState<PickedPicture>();
  const isStillHere = useStillHere();
  const unsaved = picked?.isSaved ? undefined : picked?.photo;

  async function save(goOn?: () => void): Promise<void> {
    if (!unsaved) return;
    await attempt("Saving a group's picture", async () => {
      await savePicture(groupId, unsaved);
      setPicked({ photo: unsaved, isSaved: true });
      if (isStillHere()) goOn?.();
    });
  }
  const pick = (photo: Blob | undefined) => setPicked(photo && { photo, isSaved: false });
  return { picked, isUnsaved: unsaved !== undefined, pick, save };
}

import { useRef, useState } from "react";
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
  const latest = useRef<Blob>(undefined);
  const isStillHere = useStillHere();
  const unsaved = picked?.isSaved ? undefined : picked?.photo;

  async function save(goOn?: () => void): Promise<void> {
    if (!unsaved) return;
    await attempt("Saving a group's picture", async () => {
      await savePicture(groupId, unsaved);
      // Another one has been picked meanwhile, which is still to be saved.
      if (latest.current !== unsaved) return;
      setPicked({ photo: unsaved, isSaved: true });
      if (isStillHere()) goOn?.();
    });
  }
  function pick(photo: Blob | undefined): void {
    latest.current = photo;
    setPicked(photo && { photo, isSaved: false });
  }
  return { picked, isUnsaved: unsaved !== undefined, pick, save };
}

import { useState } from "react";
import { failWhileConcealing } from "@/api/requests/userForms";
import { alertService } from "@/core/alerts";
import type { AvatarPicture } from "@/core/theme/avatarPictures";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";
import { toBase64 } from "@/wire/bytes";
import { stepFailureText } from "../widgets/stepFailureText";
import { loadAvatar, type PendingPicture, pickPhoto, saveProfilePicture } from "./profilePicture";

export interface Choice {
  /** The address that shows it. It never enters the account's record. */
  preview: string;
  avatarId?: number;
  load(): Promise<PendingPicture>;
}

/**
 * The picture that is chosen but not saved yet. A failure is shown, and the choice stays. `onSaved`
 * isn't called once the person has left the page.
 */
export function usePictureChoice(onSaved: () => unknown) {
  const [choice, setChoice] = useState<Choice>();
  const [isBusy, setBusy] = useState(false);
  const isStillHere = useStillHere();

  async function run(change: () => Promise<void>): Promise<void> {
    setBusy(true);
    try {
      failWhileConcealing();
      await change();
      if (isStillHere()) await onSaved();
    } catch (error) {
      const step = "Changing the profile picture";
      alertService.show(stepFailureText(step, error, "NO_NETWORK_CONNECTION"));
    } finally {
      setBusy(false);
    }
  }

  async function choosePhoto(source: "camera" | "library"): Promise<void> {
    const photo = await pickPhoto(source);
    if (!photo) return;
    const preview = `data:${photo.mime};base64,${toBase64(photo.bytes)}`;
    setChoice({ preview, load: async () => photo });
  }

  return {
    choice,
    isBusy,
    run,
    choosePhoto,
    chooseAvatar: ({ avatarId, avatarPath }: AvatarPicture) =>
      setChoice({ avatarId, preview: avatarPath, load: () => loadAvatar(avatarPath) }),
    save: (chosen: Choice) => run(async () => saveProfilePicture(await chosen.load())),
  };
}

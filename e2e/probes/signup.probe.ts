/*
 * Shows a modal that either of its callbacks closes again, and reads the account's image address,
 * empty when unset.
 */
import { corvelService } from "@/core/corvel";
import { emitModalData } from "@/core/modals";

export function openPictureChooser(): void {
  const close = () => emitModalData("ProfileOptionModal", false);
  emitModalData("ProfileOptionModal", true, { callback: close, successCallback: close });
}

export function ownPictureAddress(): string {
  return corvelService.get().imageUrl ?? "";
}

import type { AppState } from "@/device";
import { channel } from "../events";
import type { ModalUpdateEvent } from "../modals";
import type { NavigationRequest } from "../navigation";

export interface ActionSheetRequest {
  isOpen: boolean;
  options: readonly { text: string }[];
  cancelButtonIndex: number;
  /** -1 for none. */
  destructiveButtonIndex: number;
  titleText?: string;
  icons?: readonly string[];
  textColors?: readonly { color: string }[];
  rnModal?: boolean;
  /** Gets the index of the chosen option, or -1 for the cancel option. */
  buttonIndex(index: number): void;
  onActionSheetClose?(): void;
}

export const appChannels = {
  actionSheetShowHide: channel<ActionSheetRequest>("actionSheetShowHide"),
  appStateListner: channel<AppState>("appStateListner"),
  authenticateBiometric: channel<unknown>("authenticateBiometric"),
  backupVemmoRestoreDone: channel<unknown>("backupVemmoRestoreDone"),
  closeAllModals: channel("closeAllModals"),
  modalUpdates: channel<ModalUpdateEvent>("modalUpdates"),
  navigationListner: channel<NavigationRequest>("navigationListner"),
  optionalUpdate: channel("optionalUpdate"),
  passCodeSecurityListner: channel<boolean>("passCodeSecurityListner"),
  syncLoadingStep: channel<{ type: "contacts" | "conversations" }>("syncLoadingStep"),
};

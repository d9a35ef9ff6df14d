import type { AppState } from "@/device";
import { channel } from "../events";
import { modalUpdates, type Spared } from "../modals";
import { navigationListner } from "../navigation";

/** Why a device wasn't linked. */
export type LinkFailure =
  "sync_failed" | "sync_cancelled" | "wrong_code" | "device_limit" | "in_call" | "other_keys";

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

export interface SpinnerRequest {
  show?: boolean;
  text?: string;
  color?: string;
  /** Ends the wait. Without it nobody can. */
  onCancel?: () => void;
}

export const appChannels = {
  actionSheetShowHide: channel<ActionSheetRequest>("actionSheetShowHide"),
  appStateListner: channel<AppState>("appStateListner"),
  authenticateBiometric: channel<unknown>("authenticateBiometric"),
  backupVemmoRestoreDone: channel<unknown>("backupVemmoRestoreDone"),
  closeAllModals: channel<Spared | undefined>("closeAllModals"),
  /** Somebody's personal link has been resolved. */
  deepLinkClicked: channel<{
    userNumber: string;
    userName: string;
    isFromQrScreen?: boolean;
    asksFirst?: boolean;
  }>("deepLinkClicked"),
  /** `isDeclined`: a card was shown and not wanted, so the camera ignores its code while that is in sight. */
  resumePreview: channel<{ isModalOpen: boolean; addingContact?: boolean; isDeclined?: boolean }>(
    "resumePreview",
  ),
  /** The voice note that plays now; every other one pauses. */
  audio_message_listner: channel<string>("audio_message_listner"),
  FETCH_FRIENDS: channel("FETCH_FRIENDS"),
  modalUpdates,
  navigationListner,
  optionalUpdate: channel("optionalUpdate"),
  passCodeSecurityListner: channel<boolean>("passCodeSecurityListner"),
  spinnerListner: channel<boolean | SpinnerRequest>("spinnerListner"),
  /** Carries the tab's name, before it is selected. */
  tabPress: channel<string>("tabPress"),
  onboardingV1Done: channel<true>("onboardingV1Done"),
  onboardingV1MessagesDone: channel<true>("onboardingV1MessagesDone"),
  onboardingV1CallsDone: channel<true>("onboardingV1CallsDone"),
  switchToMessagesTab: channel("switchToMessagesTab"),
  /** How many of the tables that a linked device is sent have arrived. */
  syncProgress: channel<{ tableName?: string | null; completed: number; total: number }>(
    "syncProgress",
  ),
  dataTransferCompleted: channel<{ transferCompleted: true }>("dataTransferCompleted"),
  syncFailed: channel<{ reason: LinkFailure }>("syncFailed"),
  syncLoadingStep: channel<{ type: "contacts" | "conversations" }>("syncLoadingStep"),
};

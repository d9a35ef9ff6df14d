import { enumeration, type ValueOf } from "@/wire/enumeration";
import { channel, emitLocalEvent } from "./events";

export const EAllModals = enumeration(
  "UpdateScreen",
  "UserDetailModal",
  "CreateGroupModal",
  "ReqMsgPopup",
  "ChatImageModal",
  "ChatVideoModal",
  "ShareContactModal",
  "SlideUpPanel",
  "AccountRecoveryMain",
  "AvailableMediaModal",
  "SignoutModal",
  "ChatMediaModal",
  "ReportUser",
  "QuestionsModal",
  "YarvoNumbers",
  "WhatIsYarvoNumber",
  "ConfirmDeviceLogoutModel",
  "ChangePin",
  "UserAgreementModal",
  "SwipeableImageModal",
  "DocumentModal",
  "numberCardModal",
  "MaintenanceModal",
  "groupLinkShareModal",
  "ReactionModal",
  "DecoyPinModal",
  "groupResendListModal",
  "messageDetailModal",
  "fileExpireModal",
  "AddFriendModal",
  "NotificationSoundsModal",
  "ShareMediaModal",
  "vemmoAuthModal",
  "ContactsListForCall",
  "WhatsNewModal",
  "AddFriendOptions",
  "MessageReportModal",
  "VoiceFilterModal",
  "StickersModal",
  "OfflineLock",
  "WallpaperSelectionModal",
  "SaveMediaOptionsModal",
  "ProfileOptionModal",
  "ThemePopup",
  "OfflineLockInfoMdoal",
  "CallNotAnsweredModal",
  "DoNotDisturbModal",
  "SlowInternetModal",
  "BackedupDbModal",
  "DecoyPinDisableModal",
  "SetupLoginIDModal",
  "AccessIDReminderModal",
  "ForgotPinModal",
  "PrivatePhraseModal",
  "SecurityQuestionModal",
  "ChangePinAlert",
  "YarvoPopUpModal",
  "GroupMemberInfoModal",
  "GroupDescriptionModal",
  "groupOptionsModal",
  "MenuModal",
  "SwitchModal",
  "WhatsNew2Modal",
  "TutorialVideosModal",
  "EditGroupProfileModal",
  "LinkDeviceLearnMoreModal",
  "ViewOnceInfoModal",
  "limitModal",
  "VideoMessageCameraModal",
  "ChangePassword",
  "DeviceLogoutInfoModel",
);
export type ModalName = ValueOf<typeof EAllModals>;

/** Drawn by others than the host, or by nobody: what the host does when one is hidden. */
export const WITHOUT_SLOT = {
  ChangePassword: "ignore",
  DeviceLogoutInfoModel: "ignore",
  VideoMessageCameraModal: "closeAll",
} as const;
export type SlotName = Exclude<ModalName, keyof typeof WITHOUT_SLOT>;

export function hasSlot(name: ModalName): name is SlotName {
  return !Object.hasOwn(WITHOUT_SLOT, name);
}

/**
 * The properties of each modal, by name. Its owner declares them beside the view:
 * `declare module "@/core/modals" { interface ModalProps { MenuModal: MenuProps } }`.
 */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the floors above
export interface ModalProps {}

export type PropsOfModal<Name extends ModalName> = Name extends keyof ModalProps
  ? ModalProps[Name]
  : Record<string, unknown>;

export interface ModalUpdateEvent<Name extends ModalName = ModalName> {
  modalName: Name;
  /** True shows the modal, false hides it. */
  showHide: boolean;
  props?: PropsOfModal<Name>;
}

export const modalUpdates = channel<ModalUpdateEvent>("modalUpdates");

/** Asks the modal host to show or hide a modal. */
export function emitModalData<Name extends ModalName>(
  modalName: Name,
  showHide: boolean,
  props?: PropsOfModal<Name>,
): void {
  emitLocalEvent(modalUpdates, { modalName, showHide, props });
}

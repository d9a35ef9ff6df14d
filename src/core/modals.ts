import { enumeration, type ValueOf } from "@/wire/enumeration";
import { EListners } from "./channels";
import { emitLocalEvent } from "./events";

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

/** Asks the modal host to show or hide a modal. */
export function emitModalData<Name extends ModalName>(
  modalName: Name,
  showHide: boolean,
  props?: PropsOfModal<Name>,
): void {
  emitLocalEvent(EListners.modalUpdates, { modalName, showHide, props });
}

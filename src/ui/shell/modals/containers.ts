import type { ModalName } from "@/core/modals";
import type { TextKey } from "@/core/texts";

/** How a modal is held. Without any of these it fills the window and slides up. */
export interface Container {
  /** A bottom sheet of at least this share of the window. */
  sheet?: number;
  /** The sheet is exactly that high, for content that scrolls by itself. */
  fixed?: true;
  frosted?: true;
  doneText?: TextKey;
  hideCloseButton?: true;
  hideHandle?: true;
  fade?: true;
  /** No ground of its own: the view draws its backdrop. */
  clear?: true;
  /** Orders open modals; 1000 unless given. */
  priority?: number;
  /** Only for what the lock or a call opens: no priority lifts a modal over the lock. */
  overLock?: true;
  /** Steps aside while a call fills the window. */
  yieldToActiveCall?: true;
  selfClearsCallBanner?: true;
  /** Closes when the app comes back from the background. */
  hideOnBackground?: true;
  /** Neither the back key nor a second show touches it. */
  insistent?: true;
  /** The property that is called, with `closeWith`, when the person sends the modal away. */
  close?: string;
  closeWith?: string;
  /** The property that is called when all modals are closed at once. */
  cleanUp?: string;
}

/** The names without a slot are drawn by others, or by nobody. */
export type SlotName = Exclude<
  ModalName,
  "ChangePassword" | "DeviceLogoutInfoModel" | "VideoMessageCameraModal"
>;

export const containers: Record<SlotName, Container> = {
  UpdateScreen: { insistent: true },
  UserDetailModal: {},
  CreateGroupModal: { yieldToActiveCall: true, selfClearsCallBanner: true },
  ReqMsgPopup: { fade: true, clear: true, doneText: "CANCEL", close: "closeModalCallback" },
  ChatImageModal: { fade: true, priority: 99999 },
  ChatVideoModal: { fade: true, priority: 99999 },
  ShareContactModal: { selfClearsCallBanner: true },
  SlideUpPanel: {
    sheet: 0.3,
    doneText: "CLOSE",
    hideOnBackground: true,
    close: "onClose",
    closeWith: "CLOSE",
  },
  AccountRecoveryMain: { sheet: 0.7, close: "callBack" },
  AvailableMediaModal: { clear: true, overLock: true, priority: 200005 },
  SignoutModal: {},
  ChatMediaModal: { fade: true, clear: true, cleanUp: "onPress" },
  ReportUser: {},
  QuestionsModal: {},
  YarvoNumbers: { priority: 1003 },
  WhatIsYarvoNumber: { priority: 1003 },
  ConfirmDeviceLogoutModel: { priority: 1003 },
  ChangePin: { overLock: true, priority: 200005 },
  UserAgreementModal: { priority: 1003 },
  SwipeableImageModal: { fade: true, clear: true },
  DocumentModal: { fade: true, clear: true, priority: 99999 },
  numberCardModal: {},
  MaintenanceModal: { fade: true, clear: true },
  groupLinkShareModal: { sheet: 0.5, close: "callBack" },
  ReactionModal: { sheet: 0.49, priority: 200001, hideCloseButton: true, close: "callBack" },
  DecoyPinModal: {},
  groupResendListModal: {},
  messageDetailModal: {},
  fileExpireModal: {},
  AddFriendModal: { sheet: 0.25, priority: 200001, hideCloseButton: true, close: "callBack" },
  NotificationSoundsModal: { priority: 1003 },
  ShareMediaModal: { selfClearsCallBanner: true },
  vemmoAuthModal: { sheet: 0.45, priority: 200001, doneText: "CANCEL", close: "onClose" },
  ContactsListForCall: { priority: 1000000 },
  WhatsNewModal: { fade: true },
  AddFriendOptions: {
    sheet: 0.4,
    frosted: true,
    priority: 200001,
    hideCloseButton: true,
    yieldToActiveCall: true,
    close: "callBack",
  },
  MessageReportModal: { sheet: 0.5, priority: 200001, hideCloseButton: true, close: "callBack" },
  VoiceFilterModal: { sheet: 0.6, priority: 200001, hideCloseButton: true, close: "callBack" },
  StickersModal: {
    sheet: 0.6,
    priority: 200001,
    hideCloseButton: true,
    yieldToActiveCall: true,
    hideOnBackground: true,
    close: "callBack",
  },
  OfflineLock: { priority: 10 },
  WallpaperSelectionModal: { clear: true, priority: 200001 },
  SaveMediaOptionsModal: {
    sheet: 0.43,
    frosted: true,
    priority: 200001,
    hideCloseButton: true,
    close: "callBack",
  },
  ProfileOptionModal: {
    sheet: 0.92,
    fixed: true,
    frosted: true,
    priority: 200001,
    hideCloseButton: true,
    close: "callback",
  },
  ThemePopup: { fade: true, clear: true },
  OfflineLockInfoMdoal: { sheet: 0.55, priority: 99999, close: "callBack" },
  CallNotAnsweredModal: { fade: true, clear: true, priority: 99999 },
  DoNotDisturbModal: { fade: true, clear: true },
  SlowInternetModal: { sheet: 0.35, priority: 99999, doneText: "CLOSE", close: "callBack" },
  BackedupDbModal: { sheet: 0.4, priority: 99999, doneText: "CLOSE", close: "callBack" },
  DecoyPinDisableModal: { clear: true, priority: 200001 },
  SetupLoginIDModal: { sheet: 0.6, priority: 99999, doneText: "CLOSE", close: "callBack" },
  AccessIDReminderModal: { fade: true, clear: true },
  ForgotPinModal: { overLock: true, priority: 99999999 },
  PrivatePhraseModal: { overLock: true, priority: 99999999 },
  SecurityQuestionModal: { overLock: true, priority: 99999999 },
  ChangePinAlert: { overLock: true, priority: 999999999999 },
  YarvoPopUpModal: { fade: true, clear: true, priority: 200001, cleanUp: "cancelCallback" },
  GroupMemberInfoModal: { sheet: 0.5, priority: 200001, hideCloseButton: true, close: "callBack" },
  GroupDescriptionModal: {},
  groupOptionsModal: { sheet: 0.5, priority: 200001, hideCloseButton: true, close: "callBack" },
  MenuModal: { fade: true, clear: true, priority: 200001 },
  SwitchModal: { fade: true, clear: true, priority: 200001 },
  WhatsNew2Modal: { fade: true, clear: true, priority: 200001 },
  TutorialVideosModal: { fade: true, clear: true, priority: 200001 },
  EditGroupProfileModal: {},
  LinkDeviceLearnMoreModal: { sheet: 0.7, priority: 99999, doneText: "CLOSE", close: "callback" },
  ViewOnceInfoModal: { sheet: 0.72, frosted: true, priority: 200001, close: "callback" },
  limitModal: { sheet: 0.4, priority: 200001, doneText: "CLOSE", close: "callBack" },
};

export function hasSlot(name: ModalName): name is SlotName {
  return Object.hasOwn(containers, name);
}

/** A few modals are held according to their properties. */
export function containerOf(name: SlotName, props: Record<string, unknown>): Container {
  const container = containers[name];
  if (name === "ReqMsgPopup" && props.isFromQrScreen) return { ...container, sheet: 0.4 };
  const { modalPriority } = props;
  return typeof modalPriority === "number" ? { ...container, priority: modalPriority } : container;
}

import { enumeration, type ValueOf } from "@/wire/enumeration";
import { channel, emitLocalEvent } from "./events";

export const EAllModals = enumeration(
  "UpdateScreen",
  "UserDetailModal",
  "CreateGroupModal",
  "ReqMsgPopup",
  "ChatImageModal",
  "ChatVideoModal",
  "ChatCameraModal",
  "ImageCropModal",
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

/** What stays open when all modals are closed: one of them, or those that somebody has filled. */
export type Spared = ModalName | "filled";

/** Modals that aren't drawn by the host, and what the host does when one of them is hidden. */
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
 *
 * What is handed a message goes with that message's chat, as soon as nobody may read it. What holds only words or
 * files of a chat names it as `fromChat`.
 */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the floors above
export interface ModalProps {}

export type PropsOfModal<Name extends ModalName> = Name extends keyof ModalProps
  ? ModalProps[Name]
  : Record<string, unknown>;

/** The names of the properties that are functions. Any name, while the view has declared none. */
export type CallbackOf<Name extends ModalName> = Name extends keyof ModalProps
  ? {
      [Key in keyof ModalProps[Name]]-?: NonNullable<ModalProps[Name][Key]> extends Callback
        ? Key
        : never;
    }[keyof ModalProps[Name]] &
      string
  : string;

type Callback = (...values: never[]) => unknown;

/** What that callback is called with. */
export type AnswerOf<Name extends ModalName, Key> = Key extends keyof PropsOfModal<Name>
  ? NonNullable<PropsOfModal<Name>[Key]> extends (answer: infer Answer) => unknown
    ? Answer
    : unknown
  : never;

type Without<Props, Key extends string> = Props extends unknown ? Omit<Props, Key> : never;

export interface ModalUpdateEvent<Name extends ModalName = ModalName> {
  modalName: Name;
  /** True shows the modal, false hides it. */
  showHide: boolean;
  props?: PropsOfModal<Name>;
  /** Called once when this showing is over, however it ended, or when it never began. */
  onGone?(): void;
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

/**
 * Shows a modal and waits. Its `callback` is supplied here: it hides the modal and gives the answer.
 * Closed in any other way, replaced or never shown, the answer is `undefined`. Never rejects.
 */
export function askModal<Name extends SlotName, Key extends CallbackOf<Name>>(
  modalName: Name,
  callback: Key,
  props: Without<PropsOfModal<Name>, Key>,
): Promise<AnswerOf<Name, Key> | undefined>;
export function askModal(modalName: SlotName, callback: string, props: object): Promise<unknown> {
  return new Promise((resolve) => {
    let isOver = false;
    function end(answer?: unknown): void {
      isOver = true;
      resolve(answer);
    }
    function onAnswer(answer: unknown): void {
      // By now, another modal may be shown under this name.
      if (isOver) return;
      end(answer);
      emitModalData(modalName, false);
    }
    emitLocalEvent(modalUpdates, {
      modalName,
      showHide: true,
      props: { ...props, [callback]: onAnswer },
      onGone: end,
    });
  });
}

import type { ModalTable } from "@/ui/shell/modals/modalRow";
import { lazyView } from "@/ui/shell/views/lazyView";
import { notAvailable } from "@/ui/shell/views/NotAvailable";

export const accountModals = {
  SlideUpPanel: {
    concealing: "refused",
    view: lazyView(() => import("@/account/switch/SlideUpPanel"), "SlideUpPanel"),
    sheet: 0.3,
    doneText: "CLOSE",
    hideOnBackground: true,
    close: "onClose",
    closeWith: "CLOSE",
  },
  AccountRecoveryMain: {
    concealing: "shown",
    view: lazyView(() => import("@/account/widgets/AccountRecoveryMain"), "AccountRecoveryMain"),
    sheet: 0.7,
    close: "callBack",
  },
  SignoutModal: {
    concealing: "shown",
    view: lazyView(() => import("@/account/dialogs/SignOutModal"), "SignOutModal"),
  },
  ConfirmDeviceLogoutModel: {
    concealing: "shown",
    view: lazyView(
      () => import("@/account/dialogs/ConfirmDeviceLogoutModel"),
      "ConfirmDeviceLogoutModel",
    ),
    rank: "subPage",
  },
  QuestionsModal: { concealing: "refused", view: notAvailable },
  YarvoNumbers: { concealing: "refused", view: notAvailable, rank: "subPage" },
  WhatIsYarvoNumber: { concealing: "refused", view: notAvailable, rank: "subPage" },
  UserAgreementModal: {
    concealing: "shown",
    view: lazyView(() => import("@/account/agreement/UserAgreementModal"), "UserAgreementModal"),
    rank: "subPage",
  },
  ChangePin: {
    concealing: "shown",
    view: lazyView(() => import("@/account/changePin/ChangePin"), "ChangePassword"),
    overLock: true,
    rank: "overPrompts",
  },
  ChangePinAlert: {
    concealing: "shown",
    view: lazyView(() => import("@/account/changePin/ChangePinAlert"), "ChangePinAlert"),
    overLock: true,
    rank: "passwordCheck",
  },
  DecoyPinModal: {
    concealing: "refused",
    view: lazyView(() => import("@/account/changePin/DecoyPinModal"), "DecoyPinModal"),
  },
  ForgotPinModal: {
    concealing: "refused",
    view: notAvailable,
    overLock: true,
    rank: "pinRecovery",
  },
  PrivatePhraseModal: {
    concealing: "refused",
    view: notAvailable,
    overLock: true,
    rank: "pinRecovery",
  },
  SecurityQuestionModal: {
    concealing: "refused",
    view: notAvailable,
    overLock: true,
    rank: "pinRecovery",
  },
  SetupLoginIDModal: {
    concealing: "refused",
    view: notAvailable,
    sheet: 0.6,
    rank: "viewer",
    doneText: "CLOSE",
    close: "callBack",
  },
  AccessIDReminderModal: { concealing: "refused", view: notAvailable, fade: true, clear: true },
  ProfileOptionModal: {
    concealing: "shown",
    view: lazyView(() => import("@/account/profile/ProfileOptionModal"), "ProfileOptionModal"),
    sheet: 0.92,
    fixed: true,
    frosted: true,
    rank: "prompt",
    hideCloseButton: true,
    close: "callback",
  },
  YarvoPopUpModal: {
    concealing: "shown",
    view: lazyView(() => import("@/account/dialogs/YarvoPopUpModal"), "YarvoPopUpModal"),
    fade: true,
    clear: true,
    rank: "prompt",
    cleanUp: "cancelCallback",
  },
} satisfies Partial<ModalTable>;

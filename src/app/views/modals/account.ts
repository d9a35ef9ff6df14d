/*
 * Describes the account's modals as data: under the name that events use, a row gives the view and
 * how the host shows, ranks and closes it. The imports sit inside functions, so reading the table
 * alone loads no view. satisfies checks the rows against ModalTable and still keeps the exact
 * keys. close names the property through which a dismissal reaches the opener, and closeWith what
 * it is told: dismissing SlideUpPanel calls onClose with "CLOSE".
 */
import type { ModalTable } from "@/ui/shell/modals/modalRow";
import { lazyView } from "@/ui/shell/views/lazyView";

/**
 * The five rows with overLock also have endsWhenLeft, so a PIN change or recovery begun over the
 * lock doesn't wait for whoever comes back after long. ConfirmDeviceLogoutModel and DecoyPinModal
 * end likewise, though they don't lie over the lock. A test lists the overLock rows by name and
 * has to change with them. The key needn't match the view: ChangePin loads ChangePassword.
 */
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
    sheet: 0.4,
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
    endsWhenLeft: true,
  },
  QuestionsModal: {
    concealing: "shown",
    view: lazyView(() => import("@/account/recovery/setup/QuestionsModal"), "QuestionsModal"),
  },
  YarvoNumbers: {
    concealing: "shown",
    view: lazyView(() => import("@/account/number/YarvoNumbersModal"), "YarvoNumbersModal"),
    rank: "subPage",
  },
  WhatIsYarvoNumber: {
    concealing: "shown",
    view: lazyView(() => import("@/account/number/WhatIsYarvoNumber"), "WhatIsYarvoNumber"),
    rank: "subPage",
  },
  UserAgreementModal: {
    concealing: "shown",
    view: lazyView(() => import("@/account/agreement/UserAgreementModal"), "UserAgreementModal"),
    rank: "subPage",
  },
  ChangePin: {
    concealing: "shown",
    view: lazyView(() => import("@/account/changePin/ChangePin"), "ChangePassword"),
    overLock: true,
    // Whatever has proven the account may still be open.
    rank: "passwordCheck",
    endsWhenLeft: true,
  },
  ChangePinAlert: {
    concealing: "shown",
    view: lazyView(() => import("@/account/changePin/ChangePinAlert"), "ChangePinAlert"),
    overLock: true,
    rank: "passwordCheck",
    endsWhenLeft: true,
  },
  DecoyPinModal: {
    concealing: "refused",
    view: lazyView(() => import("@/account/changePin/DecoyPinModal"), "DecoyPinModal"),
    endsWhenLeft: true,
  },
  ForgotPinModal: {
    concealing: "shown",
    view: lazyView(() => import("@/account/recovery/pin/ForgotPin"), "ForgotPinModal"),
    overLock: true,
    rank: "pinRecovery",
    close: "callback",
    endsWhenLeft: true,
  },
  PrivatePhraseModal: {
    concealing: "shown",
    view: lazyView(() => import("@/account/recovery/proofs/PrivatePhrase"), "PrivatePhrase"),
    overLock: true,
    rank: "pinRecovery",
    endsWhenLeft: true,
  },
  SecurityQuestionModal: {
    concealing: "shown",
    view: lazyView(
      () => import("@/account/recovery/proofs/SecurityQuestions"),
      "SecurityQuestions",
    ),
    overLock: true,
    rank: "pinRecovery",
    endsWhenLeft: true,
  },
  SetupLoginIDModal: {
    concealing: "refused",
    view: lazyView(() => import("@/account/loginId/InitialLoginIDScreen"), "SetupLoginIDModal"),
    sheet: 0.4,
    rank: "viewer",
    doneText: "CLOSE",
    close: "callBack",
  },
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

/*
 * Fills the ports of the control code with functions of the services and the shell. They are
 * passed on as they stand, except two: the waived unlock gets a further condition, and a banner
 * request goes through `answerable` first. That function returns the request untouched, or a copy
 * with a side draft and a `reply` that sends through this draft.
 */
import { alertFailure } from "@/api/tellFailure";
import { talkedSince } from "@/calls/currentCall";
import { currentUserNumber } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { isSpecialNumber } from "@/core/helpers/people";
import { dbService } from "@/db";
import { type BannerRequest, provideControlPorts } from "@/messaging/control/ports";
import { openQuickChat, openQuickGroupChat } from "@/services/chat/opening";
import { resetSearchBlockStatus } from "@/services/checks/searchLockout";
import {
  playIncomingInAppReactionSound,
  playIncomingInAppScreenShotSound,
  playIncomingInAppSound,
  playIncomingSound,
} from "@/services/device/sounds";
import { showMainSpinner } from "@/services/device/spinner";
import { purgeOwnBackupsOf } from "@/services/erasing/erase";
import { clearDeletedAccountData } from "@/services/retention/deletedAccount";
import { getBiometricSupportData } from "@/services/security/biometrics";
import { isPinAloneAsked } from "@/services/security/nextLock";
import { repeatScreenshotSetting } from "@/services/security/protections";
import { startAndroidScreenshotListener } from "@/services/security/screenCapture";
import { isUnlockWaived, stopSkippingPin } from "@/services/security/skipWindow";
import { isTimeCertain } from "@/services/server/maintenance";
import { handleDeviceChange } from "@/services/session/deviceChange";
import { deleteRememberedAccount } from "@/services/session/rememberedList";
import { followOtherDevice } from "@/services/session/serverCopy";
import { signoutProcess } from "@/services/session/signOut";
import { createSideDraft } from "@/ui/chat/composer/draftKeeper";
import { showBanner } from "@/ui/shell/banner/banners";
import { messageFrom } from "@/wire/records/message";

/** Answering shows the words, which a locked chat keeps. Nobody reads what an official account is sent. */
function answerable(request: BannerRequest): BannerRequest {
  // The request is read when its banner is about to show, so the lock and the account are judged
  // at that moment, not when somebody answers.
  const { conversationId } = messageFrom(request.message);
  const chat = dbService.getCachedConversationById(conversationId);
  // Either lock is enough: the chat's own flag, or the entry under the signed-in user's number.
  const isLocked = chat?.offlineLocked || chat?.chatLockedFor[currentUserNumber()];
  // Returned as it came, so no `reply` or `draft` is added, and no draft is created for it.
  if (isLocked || isSpecialNumber(request.sender.userNumber)) return request;
  // Taken now, because the answer may be written much later, when another account is signed in.
  const isSameAccount = watchAccount();
  // One draft serves both the banner, which gets it as a field, and `reply`, which sends from it.
  const draft = createSideDraft(conversationId);
  // A copy, so the caller's own request doesn't change.
  return {
    ...request,
    async reply(text) {
      try {
        // The draft calls this to do the sending. `noteMessage` is handed through to
        // `sendQuickReply`, and the outcome goes back to the draft.
        await draft.send(text, async (noteMessage) => {
          const { sendQuickReply } = await import("@/ui/chat/share/quickReply");
          // Asked after the import, since the account can change while that loads. If it did, the
          // result is false and nothing is sent.
          return isSameAccount() && sendQuickReply(request, text, noteMessage);
        });
      } catch (error) {
        // The error stops here: `reply` tells of the failure instead of rejecting, so whoever
        // calls it sees no error from the sending.
        alertFailure("Answering from a banner", error);
      }
    },
    draft,
  };
}

/** What incoming events need of the services and of the shell. */
export function wireControl(): void {
  // `isUnlockWaived` needs both conditions: a running waiver counts for nothing unless the PIN
  // alone is asked.
  provideControlPorts({
    isTimeCertain,
    followOtherDevice,
    repeatScreenshotSetting,
    signoutProcess,
    handleDeviceChange,
    deleteRememberedAccount,
    clearDeletedAccountData,
    // A password or a passkey may still be asked for.
    isUnlockWaived: () => isPinAloneAsked() && isUnlockWaived(),
    stopSkippingPin,
    purgeOwnBackupsOf,
    getBiometricSupportData,
    startAndroidScreenshotListener,
    openQuickChat,
    openQuickGroupChat,
    resetSearchBlockStatus,
    showMainSpinner,
    showBanner: (request) => showBanner(answerable(request)),
    playIncomingSound,
    playIncomingInAppSound,
    playIncomingInAppReactionSound,
    playIncomingInAppScreenShotSound,
    talkedSince,
  });
}

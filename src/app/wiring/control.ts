import { provideControlPorts } from "@/messaging/control/ports";
import { openQuickChat, openQuickGroupChat } from "@/services/chat/opening";
import { resetSearchBlockStatus } from "@/services/checks/searchLockout";
import {
  playIncomingInAppReactionSound,
  playIncomingInAppScreenShotSound,
  playIncomingInAppSound,
} from "@/services/device/sounds";
import { showMainSpinner } from "@/services/device/spinner";
import { clearDeletedAccountData } from "@/services/retention/deletedAccount";
import { getBiometricSupportData } from "@/services/security/biometrics";
import { startAndroidScreenshotListener } from "@/services/security/screenCapture";
import { checkIfSkipPinVerification } from "@/services/security/skipWindow";
import { signoutProcess } from "@/services/session/signOut";
import { showBanner } from "@/ui/shell/banner/banners";

/** What incoming events need of the services and of the shell. */
export function wireControl(): void {
  provideControlPorts({
    signoutProcess: (isDeleteData, isSilent = false) => signoutProcess({ isDeleteData, isSilent }),
    clearDeletedAccountData,
    checkIfSkipPinVerification,
    getBiometricSupportData,
    startAndroidScreenshotListener,
    openQuickChat,
    openQuickGroupChat,
    resetSearchBlockStatus,
    showMainSpinner,
    showBanner,
    playIncomingInAppSound,
    playIncomingInAppReactionSound,
    playIncomingInAppScreenShotSound,
  });
}

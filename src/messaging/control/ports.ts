import type { DeviceChange } from "@/core/channels/socket";
import { createPorts } from "@/core/ports";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageDraft } from "@/wire/records/message";
import type { ScreenshotSetting } from "./locks/unsentSettings";

/** Whom a banner names. For a group the picture is the group's. */
export interface BannerSender extends FriendProfile {
  groupName?: string;
  isMentioned?: boolean;
}

export interface BannerRequest {
  sender: BannerSender;
  message: MessageDraft;
  /** The address, path or Base64 thumbnail of the round picture. */
  image: string;
  durationMs: number;
  animationMs: number;
  /** Sends an answer to the message's chat, and tells the person if it can't. */
  reply?(text: string): Promise<void>;
  /** Keeps the answer in the chat's own field while it is being written, in case something cuts it off. */
  draft?: { keep(text: string): void; publish(): void };
}

interface BiometricSupport {
  touchIdData: { isNotEnrolled?: boolean };
  deviceBiometricSettings: { isEnbaledForUnlock?: boolean };
}

export interface ControlPorts {
  /** Sets the clock by the server's, and resolves with whether that has told the time. */
  isTimeCertain(): Promise<boolean>;

  // Account security
  /** Takes over the account's settings as the server has them. */
  followOtherDevice(): Promise<unknown>;
  /** Tells the server and the friends once more what holds. */
  repeatScreenshotSetting(name: ScreenshotSetting, account: string): Promise<unknown>;
  /** Leaves the screens as they are. */
  signoutProcess(how: { isSilent: true }): Promise<unknown>;
  /** Leaves an account that has moved to another device. */
  handleDeviceChange(change: DeviceChange): Promise<unknown>;
  /** Takes the account off the list that this phone offers. */
  deleteRememberedAccount(userNumber: string): Promise<unknown>;
  clearDeletedAccountData(userNumber: string): Promise<unknown>;
  /** Whether the PIN lock lifts by itself now, and no other follows. */
  isUnlockWaived(): boolean;
  /** From now on the PIN is asked for at each return. */
  stopSkippingPin(): Promise<unknown>;
  /** Destroys the backup that this phone has made of the account. A linked device has none. */
  purgeOwnBackupsOf(account: string, reason: string): Promise<unknown>;
  getBiometricSupportData(): Promise<BiometricSupport>;
  startAndroidScreenshotListener(isBlocking: boolean): unknown;

  // Common services
  openQuickChat(chatId: string, friend: FriendProfile, way?: { isFromBanner: true }): unknown;
  openQuickGroupChat(chatId: string, way?: { isFromBanner: true }): unknown;
  resetSearchBlockStatus(): unknown;
  showMainSpinner(isShown: boolean): unknown;
  /** In the open chat. */
  playIncomingSound(): unknown;
  /** With a banner. */
  playIncomingInAppSound(): unknown;
  playIncomingInAppReactionSound(): unknown;
  playIncomingInAppScreenShotSound(): unknown;
  /** When the two began to talk in the call that there is or was last; 0 if that was with somebody else. */
  talkedSince(userNumber: string): number;

  /** Resolves once the banner has gone: true when it was tapped. */
  showBanner(request: BannerRequest): Promise<boolean>;
}

export const [controlPorts, provideControlPorts] = createPorts<ControlPorts>();

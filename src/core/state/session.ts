/** What this run knows of the sign-in, the lock, the connection, and what has opened the app. */
import type { PinLength } from "../helpers/pinLength";
import { prefs } from "../prefs";

interface SignInState {
  currentUser: string | null;
  /** The name of the screen on top. */
  currentRoute: string;
  isSwitchingAccount: boolean;
  /** The account from which a switch began, until it ends or is abandoned. */
  isSwitchingFrom: string;
  userLoggedIn: boolean;
  isFromLogin: boolean;
  isFromRegistration: boolean;
  isFromStart: boolean;
  /** The PIN check has led on to the chats. */
  isMovedForward: boolean;
  contactAddedViaOnboarding?: boolean;
  securityQuestions: string[];
  /** Server time at which the app last went to the background. */
  backgroundTime: number | null;
  currentUserDebugLogsEnabled?: boolean;
  authErrorCount: number;
  /** One text in which the numbers occur of those support staff who may do only some things. */
  supportTeamQuonsWithLimitedActions: string;
}

/** What opened the app, kept until it can be handled. */
interface OpenerState {
  /** The push token of a tapped chat notification. */
  setPushId: string | null;
  /** Where that notification leads by the server's word; empty for a call. */
  tappedChatId: string;
  clickedLink: string | null;
  clickedLinkGUID: string | null;
  vemmoAuthClickedLink?: string;
}

interface LockState {
  /** The length of the PIN. It follows the account's own record. */
  digitPin: PinLength;
  /** The app was opened with the reverse or the decoy PIN. */
  reversPinEnabled: boolean;
  reverPinAppliedPreviosuly: boolean;
  /** The PIN was changed on another device. */
  isPinChanged?: boolean;
  updatedPinValues?: { changedPinDT: string; changedPinBy: string };
  showedPinModal: boolean;
  showedFaceID: boolean;
  /** The account can be wiped from afar, and the server is out of reach. */
  showedStealthCover?: boolean;
  showedDoNotCloseModal: boolean;
}

interface ConnectionState {
  /** The server refused the token, so reconnecting is pointless. */
  isInvalidToken?: boolean;
  heartBeatInterval: ReturnType<typeof setInterval> | null;
  /** Peer-connection settings for linking a device. */
  syncing_Config?: RTCConfiguration;
}

export const sessionState: SignInState & OpenerState & LockState & ConnectionState = {
  currentUser: null,
  currentRoute: "intializing",
  isSwitchingAccount: false,
  isSwitchingFrom: "",
  userLoggedIn: false,
  isFromLogin: false,
  isFromRegistration: false,
  isFromStart: false,
  isMovedForward: false,
  securityQuestions: [],
  backgroundTime: null,
  authErrorCount: 0,
  supportTeamQuonsWithLimitedActions: prefs.specialAccessYarvoLimitActions.get(),

  setPushId: null,
  tappedChatId: "",
  clickedLink: null,
  clickedLinkGUID: null,

  digitPin: 4,
  reversPinEnabled: false,
  reverPinAppliedPreviosuly: false,
  showedPinModal: false,
  showedFaceID: false,
  showedDoNotCloseModal: false,

  heartBeatInterval: null,
};

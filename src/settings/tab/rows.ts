/** The plain rows of the settings tab, section by section. */
import { RestoreOfferStore } from "@/backup/state/offerStore";
import { currentUserNumber } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import type { Corvel } from "@/core/corvel";
import { checkFeatureAccess } from "@/core/corvel/featureAccess";
import { globalState } from "@/core/globalState";
import { findSupporter, isSpecialNumber } from "@/core/helpers/people";
import { RINGTONES } from "@/core/helpers/ringtones";
import { type NavigationRequest, navigationEmit } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { type TextKey, translateText } from "@/core/texts";
import { navigateToOfflineLockedConversations } from "@/services/chat/offlineLocked";
import { checkIfSpecificYarvoUser } from "@/services/checks/access";
import { openSitePage } from "@/services/links/sitePages";
import { handleAccessIDCallback } from "@/services/menus/marketingActions";
import { handleThemCallback } from "@/services/session/restart";
import { openFaq } from "@/ui/home/actions/entries";
import type { IconName } from "@/ui/kit/icons/Icon";
import { canContactSupport, contactSupport, openBlockedList } from "./actions";

/**
 * Keeps those members of the request union that have a `routeName`, and takes `type` off them one
 * by one, because a conditional type over an inferred name distributes over a union. A plain
 * `Omit` on the whole union would merge its members and lose which parameters belong to which
 * route.
 */
type Destination = NavigationRequest extends infer Request
  ? Request extends { routeName: string }
    ? Omit<Request, "type">
    : never
  : never;

/**
 * A row is plain data, so the sections can be built, filtered and tested without drawing. Its
 * `text` is the label's key and also what tells rows apart within a section.
 */
export interface Row {
  text: TextKey;
  icon: IconName | "logo";
  /** A screen to open, or work to do. */
  press: Destination | (() => void | Promise<void>);
  detail?: string;
  /**
   * While the lock conceals, this comes out false wherever it is set, as the record handed to the
   * sections is then empty.
   */
  isTicked?: boolean;
  /** Carries a red dot until the ways of recovery are set up. */
  nudges?: true;
  /**
   * Takes the row out of the list altogether, whatever `when` says. The type allows just `true`,
   * so leaving it out is the way to keep a row.
   */
  hiddenWhileConcealing?: true;
  /** Shown only where this holds. */
  when?: boolean;
}

/**
 * Work is awaited, so its failure rejects this promise and reaches the caller. A destination gets
 * back the `type` that `Destination` took off, and is sent off without waiting.
 */
export async function pressRow({ press }: Row): Promise<void> {
  if (typeof press === "function") await press();
  else navigationEmit({ type: "navigate", ...press });
}

/**
 * Shared by the quick links and the ABOUT section. It depends on neither the record nor a
 * preference, so one constant serves both.
 */
const FAQ: Row = { text: "F_A_Q", icon: "FAQ", press: openFaq };

/** Only the phone links devices, removes them, and backs the account up. */
const isPhone = () => !prefs.IS_LINKED_DEVICE.of(currentUserNumber()).get();

/**
 * A function and not a constant, so that feature access, linking and preferences are read anew
 * each time the rows are asked for. A list built at import would keep the answers of that moment.
 */
const quickLinks = (): Row[] => [
  {
    text: "LINK_DEVICES",
    icon: "LinkDevice",
    press: { routeName: "ScanDevicesList" },
    hiddenWhileConcealing: true,
    when: checkFeatureAccess("linkDevice") && isPhone(),
  },
  { text: "MISSION_STATEMENT", icon: "logo", press: { routeName: "MissionStatement" } },
  FAQ,
  {
    text: "TUTORIALS",
    icon: "TutorialsLogoThemeIcon",
    press: { routeName: "Tutorials" },
    when: prefs.HAS_TUTORIALS.get(),
  },
];

/**
 * The record decides texts and routes as well as ticks. With `isPsdChange` set, the password row
 * reads CHANGE_PASSWORD and REQUIRE_PASSWORD_TITLE joins it; without it, ADD_PASSWORD stands
 * alone. The two-step row opens "settings2Factor" when that is enabled, and
 * "twoFactorVerification" otherwise.
 */
const security = (user: Corvel): Row[] => [
  {
    text: "CHANGE_PIN",
    icon: "ChangePIN",
    press: { routeName: "changePinParentNavigator" },
    hiddenWhileConcealing: true,
  },
  {
    text: user.userLoginID ? "LOGIN_ID" : "SET_UP_LOGIN_ID",
    icon: "LoginID",
    press: {
      routeName: "RecoverLoginIDScreen",
      params: { isFromHome: true, callback: handleAccessIDCallback },
    },
    hiddenWhileConcealing: true,
  },
  {
    text: "DECOY_PIN",
    icon: "decoyPinG",
    press: { routeName: "DecoyPin" },
    isTicked: Boolean(user.isDecoyPinEnabled),
    hiddenWhileConcealing: true,
  },
  {
    text: user.isPsdChange ? "CHANGE_PASSWORD" : "ADD_PASSWORD",
    icon: "ChangePassword",
    press: { routeName: "changePassword", params: { showForgotOption: true } },
  },
  {
    text: "REQUIRE_PASSWORD_TITLE",
    icon: "RequirePassword",
    press: { routeName: "RequirePassword" },
    when: Boolean(user.isPsdChange),
  },
  {
    text: "TWO_STEP_VERIFICATION",
    icon: "TwoStepVerification",
    press: { routeName: user.isEnabledTwoFactor ? "settings2Factor" : "twoFactorVerification" },
    isTicked: Boolean(user.isEnabledTwoFactor),
  },
  {
    text: "REVERSE_PIN_SECURITY",
    icon: "totalWipoutG",
    press: { routeName: "reversePin" },
    isTicked: Boolean(user.isReversePinEnabled),
    hiddenWhileConcealing: true,
  },
  {
    text: "STEALTH_WIPEOUT",
    icon: "remoteWipeoutG",
    press: { routeName: "StealthWipeout" },
    isTicked: Boolean(user.stealthWipeout),
  },
  {
    text: "OFFLINE_LOCKED_QUONS",
    icon: "offlineLockG",
    press: navigateToOfflineLockedConversations,
  },
];

/**
 * Spread into both screenshot rows, which add their own text, icon and press. Without `as const`,
 * `hiddenWhileConcealing` would widen to boolean and no longer fit `Row`.
 */
const screenshotRow = () =>
  ({
    detail: translateText("BROWSER_CANNOT_SEE_SCREENSHOTS"),
    hiddenWhileConcealing: true,
    when: checkFeatureAccess("screenShotBlock"),
  }) as const;

/**
 * BLOCKED_NUMBERS stays while concealing, because `openBlockedList` then opens its screen without
 * asking the server and without handing over a list. BACKUP carries a detail while a restore is
 * pending. VIDEO_CALL_QUALITY needs one of its two checks to hold, and while concealing the second
 * gets no number, as the record is empty.
 */
const privacy = (user: Corvel): Row[] => [
  {
    text: "ACCOUNT_RECOVERY",
    icon: "AccountRecovery",
    press: { routeName: "accountRecovery", params: { isFromSettings: true } },
    nudges: true,
  },
  { text: "MANAGE_ACCESS", icon: "WhoCanContactYou", press: { routeName: "allowCallsModal" } },
  {
    ...screenshotRow(),
    text: "BLOCK_ON_SCREENSHOT",
    icon: "ScreenShotProtection",
    press: { routeName: "blockOnScreenShot" },
  },
  {
    ...screenshotRow(),
    text: "BLOCK_UPON_SCREENSHOT",
    icon: "ScreenShotBlock",
    press: { routeName: "blockUponScreenShot" },
  },
  { text: "BLOCKED_NUMBERS", icon: "BlockedQuon", press: openBlockedList },
  { text: "CHAT_PRIVACY", icon: "ChatPrivacy", press: { routeName: "HideMyQuon" } },
  { text: "SELF_DESTRUCT", icon: "SelfDestruct", press: { routeName: "SelfDestructScreen" } },
  { text: "PURGE_MESSAGE", icon: "Purge", press: { routeName: "PurgeSettings" } },
  {
    text: "BACKUP",
    icon: "Upload",
    detail: RestoreOfferStore.getPending() ? translateText("RESTORE_BACKUP") : undefined,
    press: { routeName: "BackupSettingsScreen" },
    hiddenWhileConcealing: true,
    when: checkFeatureAccess("yarvobackup") && isPhone(),
  },
  {
    text: "VIDEO_CALL_QUALITY",
    icon: "VideoCall",
    press: { routeName: "VideoCallQuality" },
    when:
      checkIfSpecificYarvoUser(globalState.specificNumbersAccess) ||
      isSpecialNumber(user.userNumber, true),
  },
];

/**
 * The NOTIFICATION row hands the record on to its page, so while concealing that page gets the
 * empty one too.
 */
const app = (user: Corvel): Row[] => [
  {
    text: "NOTIFICATION",
    icon: "Notification",
    press: { routeName: "NotificationSetting", params: { user } },
  },
  {
    text: "INCOMING_RINGTONE",
    icon: "Ringtone",
    press: { routeName: "IncomingCallRingtone", params: { soundsList: RINGTONES } },
  },
  {
    text: "CHANGE_THEMES",
    icon: "ChangeThemeCircle",
    // The chats' looks are the account's own, and the theme is the phone's.
    press: {
      routeName: isConcealing() ? "themeModal" : "SelectWallpaper",
      params: { callBack: handleThemCallback },
    },
  },
  { text: "CHANGE_LANGUAGE", icon: "ChangeLanguage", press: { routeName: "changeLanguage" } },
];

/**
 * Nothing here depends on the account, so the list is built once at import. The arrows around
 * `openSitePage` matter for that reason: called directly, it would run at import instead of at the
 * press.
 */
const ABOUT: Row[] = [
  FAQ,
  {
    text: "END_USER_LICENSE_AGREEMENT",
    icon: "EndUserLicsenseAgreement",
    press: { routeName: "userAgreementModalParentNavigator" },
  },
  { text: "PRIVACY_POLICY", icon: "PrivacyPolicy", press: () => openSitePage("privacy-policy") },
  { text: "TERMS_AND_CONDITIONS", icon: "TermsConditions", press: () => openSitePage("terms") },
];

/**
 * With a supporter found, CONTACT_US shows no address and its press opens a chat. With just an
 * address, that is shown and a mail is begun. With neither, `when` is false and the row is left
 * out.
 */
const support = (): Row[] => [
  {
    text: "CONTACT_US",
    icon: "Support",
    // Not every phone has a program for mail.
    detail: findSupporter() ? undefined : prefs.SUPPORT_EMAIL.get(),
    press: contactSupport,
    hiddenWhileConcealing: true,
    when: canContactSupport(),
  },
  { text: "DEBUG_LOGS", icon: "Advanced", press: { routeName: "DebugLogs" } },
];

/**
 * A missing `when` counts as true. Both conditions must allow a row, so one with `when: true`
 * still goes if it is hidden while concealing. The order of the rows is kept.
 */
function shown(rows: Row[]): Row[] {
  return rows.filter(
    ({ when = true, hiddenWhileConcealing }) => when && !(hiddenWhileConcealing && isConcealing()),
  );
}

/** To whoever has only the decoy PIN nothing looks set up, as on the pages behind the rows. */
export function rowsFor(record: Corvel) {
  // Every field of the empty record reads as undefined, so the sections fall back to their forms
  // for an account with nothing set up, without asking about the lock field by field. Passing
  // `record` on directly would show the real ticks under the decoy PIN.
  const user = isConcealing() ? {} : record;
  return {
    quickLinks: shown(quickLinks()),
    security: shown(security(user)),
    privacy: shown(privacy(user)),
    app: shown(app(user)),
    about: shown(ABOUT),
    support: shown(support()),
  };
}

import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { type Corvel, corvelService, watchFields } from "@/core/corvel";
import { adoptRetentionRules, retentionRules } from "@/core/corvel/accountSettings";
import { globalState } from "@/core/globalState";
import { PINLENGTH } from "@/wire/enums";
import type { AccountRecord } from "@/wire/records/account";
import { unsentProtections } from "../security/protections";
import { addUpdateAccountsInSharedPreferences } from "./rememberedList";

const SAME_NAME = [
  "userName",
  "allowCalls",
  "allowMessages",
  "allowVideoCalls",
  "allowGroupsInvitation",
  "allowVoiceNotes",
  "callNotificationSound",
  "enableMessageNotification",
  "imageUrl",
  "isConnected",
  "isReversePinEnabled",
  "isScreenSecurityEnabled",
  "isTwoFactorSource",
  "phoneNumber",
  "enableMkt",
  "isPsdChange",
  "stealthWipeout",
  "country",
  "countryCode",
  "hideDS",
  "hideQuon",
  "hideLastSeen",
  "hideNameInPush",
] as const satisfies readonly (keyof AccountRecord & keyof Corvel)[];

export const pinLengthOf = ({ pinStatus }: AccountRecord) => (pinStatus === PINLENGTH.SIX ? 6 : 4);

function settingsIn(server: AccountRecord): Corvel {
  return {
    ...Object.fromEntries(SAME_NAME.map((name) => [name, server[name]])),
    enableCallNotifications: server.enableCallNotification,
    isRecoveryEmailAdded: server.isRecoveryEmail,
    isRecoveryPPAdded: server.isRecoveryPhrase,
    isRecoverySQAdded: server.isRecoveryQuestion,
    isEnabledTwoFactor: server.isTwoFactor,
    isPassCodeEnabled: server.askPassKey,
    isDecoyPinEnabled: server.isEnticeKey,
    decoyPin: server.enticeKey,
    userLoginID: server.userloginId,
    ...(globalState.isSideLoadedApk && { nDeliveryType: server.nDeliveryType }),
  };
}

/**
 * Switched on from this very phone, which lost the answer: it owes no code. Taken for one that does,
 * it would no longer be locked.
 */
function secondStepIn(record: Corvel, server: AccountRecord): Corvel {
  const isNews = server.isTwoFactor && !record.isEnabledTwoFactor;
  return isNews ? { is2FAVerified: true, email: server.recoveryEmail } : {};
}

/**
 * To be called before the server is asked for the account; the result takes the reply over. What is
 * changed here while the request is under way is newer than its reply, which would undo it.
 */
export function holdAgainstReply() {
  const account = currentUserNumber();
  const before = { ...corvelService.get() };
  const isSetSince = watchFields();
  // By the time of the reply the server may have been told.
  const unsent = unsentProtections(account);
  const rulesBefore = retentionRules(account);

  return async function adopt(server: AccountRecord, own: Corvel = {}): Promise<void> {
    const now = corvelService.get();
    const fields = { ...settingsIn(server), ...secondStepIn(before, server), ...unsent };
    const settings: Corvel = Object.fromEntries(
      Object.entries(fields).filter(
        // What hasn't changed isn't set, lest it outrank the reply to a later question.
        ([name, value]) => value !== Reflect.get(now, name) && !isSetSince(name),
      ),
    );
    // The copy on this phone is of the old picture.
    const isNewPicture = (settings.imageUrl ?? now.imageUrl ?? "") !== (now.imageUrl ?? "");
    await corvelService.set({
      ...settings,
      ...(isNewPicture && { thumbLocalUrl: "" }),
      ...unsentProtections(account),
      ...own,
    });
    if (account !== currentUserNumber()) return;
    // Begun at once: after a wait, the self-destruct of this account might be another's.
    await Promise.all([
      adoptRetentionRules(server, account, rulesBefore),
      addUpdateAccountsInSharedPreferences(corvelService.get()),
    ]);
  };
}

/**
 * Takes over what another device has changed: it doesn't tell of everything, nor do months away. A
 * PIN that was changed elsewhere has first to be asked for, at the next start.
 */
export async function followServer(): Promise<void> {
  const isSameAccount = watchAccount();
  const adopt = holdAgainstReply();
  const { data: server } = await apiService.getUserDetail();
  if (isSameAccount()) await adopt(server);
}

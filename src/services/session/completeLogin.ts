import { apiService } from "@/api";
import { isRefused } from "@/api/errors";
import { tokenRefreshDate } from "@/api/requests/userToken";
import { askingNow } from "@/core/async/newestWord";
import { pinChangeOf, pinLengthOf } from "@/core/changedPin";
import { begunWith, type Corvel } from "@/core/corvel";
import { adoptRetentionRules } from "@/core/corvel/accountSettings";
import { inBackground, logFailure, tolerate } from "@/core/debugLog";
import { forgetPicture } from "@/core/media/mediaFiles";
import { prefService, prefs } from "@/core/prefs";
import type { KeyPair } from "@/device";
import { getUserKeys, setOldUserKeys, setUserKeys } from "@/messaging/keys/keyPairs";
import type { SignedInRecord } from "@/wire/records/account";
import { downloadUserImage } from "../files/pictures";
import { pinFields } from "../security/ownPin";
import { forgetOutdatedProtections, unsentProtections } from "../security/protections";
import { setCurrentAppVersion } from "../server/versions";
import { connectLoginSocket } from "./connect";
import { settingsIn } from "./serverCopy";
import { makeCurrent } from "./signInTurn";

export interface AcceptedSignIn {
  /** The server's record of the account. */
  record: SignedInRecord;
  /** The real PIN, also when its reverse was entered. Without it the PIN is still to be asked for. */
  digitPin?: readonly string[];
  /** The password digest that the server accepted. */
  password: string;
  /** The user token. */
  token: string;
  /** The account's row on this device if its keys still hold, else a new key pair. */
  localUser: KeyPair & Pick<Corvel, "imageUrl" | "thumbLocalUrl" | "wrongCount" | "onScreenCount">;
  /** The caller starts the socket itself, with `connectLoginSocket`. */
  deferSocket?: boolean;
}

export interface CompletedSignIn {
  /** Null while the socket is still to be connected. */
  hasConversations: boolean | null;
  socketPending: boolean;
  user: Corvel;
}

function hasNewPicture({ record, localUser }: AcceptedSignIn): boolean {
  return record.imageUrl !== (localUser.imageUrl ?? "");
}

/** A start that finds no digits leads to the server's PIN check. */
function withoutPin(record: SignedInRecord): Corvel {
  return { pin: null, digitPin: null, pinLength: pinLengthOf(record) };
}

async function buildUser(signIn: AcceptedSignIn): Promise<Corvel> {
  const { record, localUser, token } = signIn;
  const refreshDate = tokenRefreshDate();
  return {
    ...structuredClone(record),
    ...begunWith(settingsIn(record)),
    ...(signIn.digitPin ? await pinFields(signIn.digitPin) : withoutPin(record)),
    // Else the next start would take an old change for news from another device.
    ...pinChangeOf(record),
    password: signIn.password,
    x_access_token: token,
    authToken: record.authToken || token,
    authTokenRefreshDate: refreshDate,
    x_access_tokenRefreshDate: refreshDate,
    privateKey: localUser.privateKey,
    publicKey: localUser.publicKey,
    isLoggedIn: true,
    wrongCount: localUser.wrongCount,
    onScreenCount: localUser.onScreenCount,
    email: record.recoveryEmail,
    thumbLocalUrl: hasNewPicture(signIn) ? null : localUser.thumbLocalUrl,
    ...unsentProtections(record.userNumber),
  };
}

/** The previous pair first: keys of groups that were wrapped for it open with nothing else. */
async function storeKeyPair(account: string, { privateKey, publicKey }: KeyPair): Promise<void> {
  const previous = await getUserKeys(account);
  if (previous) await setOldUserKeys(account, previous);
  await setUserKeys({ userNumber: account, privateKey, publicKey });
}

/**
 * Sends what the server can't know yet. The settings came from the server, and another device may
 * have changed them since. Only a request that gets no answer fails the sign-in.
 */
async function sendProfile({ publicKey }: KeyPair): Promise<void> {
  try {
    await apiService.updateUser({ publicKey, language: prefService.getDefaultLanguage() });
  } catch (error) {
    if (!isRefused(error)) throw error;
    logFailure("Sending the profile", error);
  }
}

/** Turns a sign-in that the server has accepted into the signed-in state of this device. */
export async function proceedUser(signIn: AcceptedSignIn): Promise<CompletedSignIn> {
  const { record, localUser } = signIn;
  await tolerate("Forgetting outdated choices", forgetOutdatedProtections(record));
  const user = await buildUser(signIn);
  // Its owner may have signed in elsewhere since, and looks for a new letter.
  prefs.SIGN_IN_CODE_MAILED_AT.of(record.userNumber).remove();
  // No rule was chosen here since the sign-in was sent.
  await adoptRetentionRules(record, record.userNumber, askingNow());
  await tolerate("Storing the key pair", storeKeyPair(record.userNumber, localUser));
  setCurrentAppVersion();
  await makeCurrent(record.userNumber, user, { isPinTyped: Boolean(signIn.digitPin) });
  await apiService.setAPIInstance();
  if (hasNewPicture(signIn)) {
    await forgetPicture(localUser);
    if (record.imageUrl) {
      inBackground("Fetching the own picture", downloadUserImage(record.imageUrl));
    }
  }
  await sendProfile(localUser);

  if (signIn.deferSocket) return { hasConversations: null, socketPending: true, user };
  return { ...(await connectLoginSocket(user)), socketPending: false, user };
}

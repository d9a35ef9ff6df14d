import { apiService } from "@/api";
import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { type Corvel, corvelService } from "@/core/corvel";
import { logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { mayBeNamed } from "@/core/knownAccounts";
import { EAllModals, emitModalData } from "@/core/modals";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { formatNumber } from "@/wire/numbers";
import { servicePorts } from "../ports";
import { addresses } from "./addresses";
import { keyOfLink } from "./kinds";
import { openLinkIfNamed } from "./openLink";

interface WantedAccount {
  userNumber: string | undefined;
  userName?: string;
  isBusiness?: boolean;
}

/** Opens the sign-in screen with the account that a link asks for filled in. */
export function signInFor(account: WantedAccount): void {
  navigationEmit({
    type: "navigate",
    routeName: Screens.loginNumberScreen,
    params: { sharingMediaFromVemmo: true, ...account },
  });
}

/** Opens the sign-in screen for the business that the link names. */
export async function handleBizLink(link: string): Promise<void> {
  try {
    const reply = await apiService.getBizLinkInfo(keyOfLink(link));
    if (reply.status !== "ok" || !(await servicePorts.isSureToLeave())) return;
    globalState.isSwitchingAccount = Boolean(globalState.currentUser);
    signInFor({ userNumber: reply.data.Quon, userName: reply.data.displayName, isBusiness: true });
  } catch (error) {
    logFailure("Resolving a business link", error);
  }
}

/** Files were shared for another account than the one in use: offers to change over. */
export async function shareMediaFromVemmoQuonMismatch(userNumber: string): Promise<void> {
  const me = corvelService.get();
  if (!me.userNumber) return;
  const wantsToChange = await alertService.ask({
    title: "Yarvo",
    message: translateText(
      "VEMMO_MEDIA_SHARE_LOGIN_PROMPT",
      me.userName ?? "",
      formatNumber(me.userNumber),
      formatNumber(userNumber),
    ),
    cancelText: translateText("NOT_NOW"),
  });
  if (!wantsToChange || !(await servicePorts.isSureToLeave())) return;
  // The list lacks those of which the person may not know.
  if (mayBeNamed({ userNumber }) && (await dbService.getRememberAccount(userNumber))) {
    navigationEmit({ type: "navigate", routeName: Screens.AccountSelection });
  } else {
    signInFor({ userNumber });
  }
}

/** Shows or hides the question whether the companion app may know who is signed in. */
export function openVemmoAuthModal(show: boolean, url = ""): void {
  const props = show ? { url, onClose: () => openVemmoAuthModal(false) } : undefined;
  emitModalData(EAllModals.vemmoAuthModal, show, props);
}

/**
 * The whole query, which the companion app reads as one JSON text. An address ends up in histories
 * and logs, so of the record only these two may enter it.
 */
export function consentQuery({ userNumber, userName }: Corvel): string {
  return encodeURIComponent(JSON.stringify({ userNumber, userName }));
}

/**
 * The answer goes to the address that the build names, never to one from the request. Gives whether
 * it went out.
 */
export function answerCompanionSignIn(isAccepted: boolean): boolean {
  // Whoever has only a decoy PIN signs nobody in.
  const query = isAccepted && !isConcealing() ? consentQuery(corvelService.get()) : "failed";
  return openLinkIfNamed(addresses.companionReturn && `${addresses.companionReturn}?${query}`);
}

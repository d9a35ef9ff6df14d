/** What leads into the app: the link that started it, and those that reach it while it runs. */
import { apiService } from "@/api";
import { isEmptyAppOpen, mayShowChats } from "@/core/appLock";
import { wasLeftSinceStart } from "@/core/async/lateReplies";
import { inBackground, logFailure, writeLogToFile } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { device } from "@/device";
import { handleBizLink, signInFor } from "./companion";
import { checkIfAnyIntentReceived, isLinkOfAnother, noteWhoOpensLink } from "./intents";
import { processURLData } from "./invitations";
import { isInvited } from "./invited";
import { companionShareIn, kindOfLink, linkCarriedBy, wayOf } from "./kinds";

/** While an account's start is under way, its lock isn't up yet. */
const isStarting = () =>
  Boolean(globalState.currentUser) && globalState.currentRoute === "intializing";

/** A decoy is open like the real app, and answers to the same. */
const standing = () => ({
  isSignedIn: Boolean(globalState.currentUser),
  isOpen: !isStarting() && (mayShowChats() || isEmptyAppOpen()),
});

/** Whether what has come is answered at once. Otherwise it waits for the unlock or the home screen. */
export function mayFollowNow(): boolean {
  const { isSignedIn, isOpen } = standing();
  return isSignedIn && isOpen;
}

export async function takeUpIfOpen(): Promise<void> {
  if (mayFollowNow()) await checkIfAnyIntentReceived();
}

/** For every address that is opened with the app, whether it runs already or not, and for one that it has kept. */
export async function handleOpenedLink(address: string, { isKept = false } = {}): Promise<void> {
  const link = linkCarriedBy(address);
  if (!link) return writeLogToFile("Dropped an address that carries no link");
  const kind = kindOfLink(link);
  const share = kind === "companionShare" ? companionShareIn(link) : undefined;
  if (kind === "companionShare" && !share) return writeLogToFile("Dropped a malformed share link");

  const way = wayOf(kind, standing());
  if (way === "nowhere") return;
  if (way === "businessSignIn") return handleBizLink(link);
  globalState[kind === "companionSignIn" ? "vemmoAuthClickedLink" : "clickedLink"] = link;
  noteWhoOpensLink({ isKept, link });
  // A sign-up may be broken off, or go on in the installed app.
  const isInvitation = kind === "personal" || kind === "group";
  if (isInvitation && !globalState.currentUser) {
    isInvited.set(true);
    await prefs.unfollowedInvitation.save(link);
  }
  if (way === "signInFirst") signInFor({ userNumber: share?.userNumber });
  else await takeUpIfOpen();
}

function businessLinkIn(address: string | undefined): string | undefined {
  const link = linkCarriedBy(address);
  return link && kindOfLink(link) === "business" ? link : undefined;
}

/** Once for the run. A start that the app made itself follows no link but an invitation that still waits. */
export function readLaunchLink(): void {
  const launchUrl = device.links.getInitialURL();
  // The start stands still while the app is left, and comes to the link only when somebody is back.
  const isKept = wasLeftSinceStart();
  // It may carry a referral, which waits as well.
  noteWhoOpensLink({ isKept });
  const isRestart = prefs.BUNDLE_RESTARTED.get();
  // Cleared even without a link, or the mark would swallow the next real one.
  if (isRestart) prefs.BUNDLE_RESTARTED.remove();
  const opened = isRestart ? undefined : launchUrl;
  const address = opened ?? prefs.unfollowedInvitation.get();
  if (address && !businessLinkIn(address)) {
    const following = handleOpenedLink(address, { isKept: isKept || !opened });
    inBackground("Following the link at the start", following);
  }
}

let hasReadBusinessLink = false;

/** Once for the run too, though every sign-out starts the app over. */
export async function checkBizLinkPress(deferToUnlock: boolean): Promise<void> {
  const link = hasReadBusinessLink ? undefined : businessLinkIn(device.links.getInitialURL());
  hasReadBusinessLink = true;
  if (link && deferToUnlock) globalState.clickedLink = link;
  else if (link) await handleBizLink(link);
}

/** Follows, once, the invitation through which the app was first reached. */
export async function checkIfFirstInstallAndLinkClicked(): Promise<void> {
  const key = device.links.getPlayStoreReferral();
  if (!key || prefs.firstTimeAppOpened.get()) return;
  try {
    const asksFirst = await isLinkOfAnother();
    const reply = await apiService.getShareURLData(key);
    prefs.firstTimeAppOpened.set(true);
    await processURLData(reply, false, { asksFirst });
  } catch (error) {
    logFailure("Resolving the first invitation", error);
  }
}

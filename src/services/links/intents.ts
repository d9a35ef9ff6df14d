/** Follows links, and offers shared files, that have come from outside the app. */
import { currentUserNumber } from "@/core/account";
import { plainAlerts } from "@/core/alerts";
import { isEmptyAppOpen, mayShowChats } from "@/core/appLock";
import { watchLeaving } from "@/core/async/lateReplies";
import { within } from "@/core/async/within";
import { inBackground, logFailure, tolerate } from "@/core/debugLog";
import { backupEngine } from "@/core/engines/backup";
import { globalState } from "@/core/globalState";
import { shareSignature } from "@/core/helpers/json";
import { askModal } from "@/core/modals";
import { prefs } from "@/core/prefs";
import { isCallInFront } from "@/core/state/calls";
import { latestEntry } from "@/core/state/chatInFront";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device, type HandedIn, type SharedFile } from "@/device";
import { handleBizLink, openVemmoAuthModal, shareMediaFromVemmoQuonMismatch } from "./companion";
import { itemsOf, receiveHandedIn, type SharedItem } from "./handedIn";
import { getURLData } from "./invitations";
import { isInvited } from "./invited";
import { companionShareIn, kindOfLink, restoreFolderIn } from "./kinds";

declare module "@/core/modals" {
  interface ModalProps {
    ShareMediaModal: {
      /** Texts, or files with the words that came along. */
      data: readonly SharedItem[];
      /** Whose message is forwarded. Without it, something was handed in from outside. */
      fromChat?: string | undefined;
      /** With the outcome of sending, once that has begun. */
      callBack(isSent?: Promise<boolean>): void;
    };
  }
}

/** Behind a decoy apart, since what is offered there waits for its owner. */
const lastOffered = new Map<"owner" | "decoy", string>();

/** Asks into which chats the texts or files should go. */
export function showShareModal(data: readonly SharedItem[], fromChat?: string): void {
  void askModal("ShareMediaModal", "callBack", { data, fromChat });
}

/** Offers shared files, but not the same ones twice running; tells whether it did. */
export function openSharedContentModal(data: readonly SharedFile[] | undefined): boolean {
  if (!data?.length) return false;
  const signature = shareSignature(data);
  const whom = isEmptyAppOpen() ? "decoy" : "owner";
  if (signature === lastOffered.get(whom)) return false;
  lastOffered.set(whom, signature);
  showShareModal(data);
  return true;
}

async function followCompanionShare(link: string): Promise<void> {
  const { userNumber, fileData } = companionShareIn(link) ?? {};
  if (userNumber && userNumber !== globalState.currentUser) {
    await shareMediaFromVemmoQuonMismatch(userNumber);
  } else {
    openSharedContentModal(fileData);
  }
}

async function offerRestore(link: string): Promise<void> {
  await backupEngine.ask((backup) => backup.offerRestoreFrom(restoreFolderIn(link)));
}

let isOthers = async () => false;

/** Links that wait for the real PIN, and to which whoever has typed a decoy PIN was answered. */
const answeredByDecoy = new Set<string>();

/** Whoever has opened a link types the PIN at once. */
const PIN_TAKES_MS = 15_000;

/**
 * For a link that may have to wait, at the lock or for a sign-in. If that takes long, or the app is left meanwhile or was
 * closed (`isKept`), somebody else may have opened it: his own would make him a contact as soon as the owner is back. A
 * newcomer who signs up has come by that link.
 */
export function noteWhoOpensLink({ isKept = false, link = "" } = {}): void {
  answeredByDecoy.delete(link);
  const hasLeft = watchLeaving();
  // A computer's window may stay in view.
  const isAtOnce = within(PIN_TAKES_MS);
  const accounts = tolerate("Looking for accounts", dbService.getStoredAccounts());
  async function hasSignedUpSince(): Promise<boolean> {
    const account = currentUserNumber();
    const isNewcomers = prefs.ONBOARDING_V1_NEW_USER.of(account).get();
    return isNewcomers && (await accounts)?.includes(account) === false;
  }
  isOthers = async () => (isKept || hasLeft() || !isAtOnce()) && !(await hasSignedUpSince());
}

/** Whether whoever has opened the last link may be another person than the one who is here now. */
export const isLinkOfAnother = () => isOthers();

async function leadBy(link: string): Promise<void> {
  const { isWanted } = latestEntry();
  const kind = kindOfLink(link);
  if (kind === "business") return handleBizLink(link);
  if (kind === "restore") return offerRestore(link);
  return kind === "companionShare"
    ? followCompanionShare(link)
    : getURLData(link, false, {
        asksFirst: await isLinkOfAnother(),
        isWanted,
      });
}

/** A business link stays, and leads to its sign-in after every unlock. */
const isLasting = (link: string) => kindOfLink(link) === "business";

async function followLink(link: string): Promise<void> {
  if (!isLasting(link)) {
    globalState.clickedLink = null;
    isInvited.set(false);
  }
  return leadBy(link);
}

let offered: HandedIn | undefined;
/** It was turned down behind a decoy, and still waits for the real PIN. */
let declinedByDecoy: HandedIn | undefined;

/** Until it is sent or turned down it comes back with every unlock, and after a call. */
async function offerHandedIn(): Promise<void> {
  const share = await receiveHandedIn();
  const isDecoys = isEmptyAppOpen();
  if (!share || share === offered || (isDecoys && share === declinedByDecoy)) return;
  offered = share;
  const data = itemsOf(share);
  // Of what can't be sent, the person has just been told.
  const isDone = data.length === 0 || (await askModal("ShareMediaModal", "callBack", { data }));
  if (offered === share) offered = undefined;
  // Otherwise the lock or a call closed the picker, and the person hasn't decided.
  const isOpen = isDecoys ? isEmptyAppOpen() : mayShowChats();
  const isLeft = isOpen && device.appState.current() === "active" && !isCallInFront();
  if (!isDone && !isLeft) return;
  if (isDecoys) declinedByDecoy = share;
  else await device.links.forgetIntent(share);
}

/** Offers what another app has shared, unless that has been done. Never rejects. */
export async function takeHandedIn(): Promise<void> {
  if (!mayShowChats() && !isEmptyAppOpen()) return;
  try {
    await offerHandedIn();
  } catch (error) {
    inBackground("Forgetting what was shared", device.links.forgetIntent());
    logFailure("Taking in what was shared", error);
    // Behind a decoy as well: it says nothing of the account.
    plainAlerts.show(translateText("SHARED_IN_LOST"));
  }
}

/** Once for each time that somebody opens it. */
function takeForDecoy(link: string | null | undefined): string | undefined {
  if (!link || (answeredByDecoy.has(link) && !isLasting(link))) return undefined;
  answeredByDecoy.add(link);
  return link;
}

/**
 * Whoever has typed a decoy PIN sees what an account without contacts would show, or one gesture would tell which PIN it was.
 * What has come still waits for the real one.
 */
async function answerBehindDecoy(): Promise<void> {
  const question = takeForDecoy(globalState.vemmoAuthClickedLink);
  const link = takeForDecoy(globalState.clickedLink);
  if (question) openVemmoAuthModal(true, question);
  await Promise.all([link && leadBy(link), takeHandedIn()]);
}

/** Handles what came from outside while the app was locked. Never rejects. */
export async function checkIfAnyIntentReceived(): Promise<void> {
  if (isEmptyAppOpen()) return tolerate("Answering behind a decoy", answerBehindDecoy());
  const { clickedLink, vemmoAuthClickedLink } = globalState;
  // A link would tell who the friends are. It waits for the real PIN, and for the mailed code.
  if (!mayShowChats()) return;
  if (clickedLink && kindOfLink(clickedLink) === "ignored") {
    globalState.clickedLink = null;
    return;
  }

  const followed = clickedLink ? followLink(clickedLink) : undefined;
  if (vemmoAuthClickedLink) {
    globalState.vemmoAuthClickedLink = "";
    openVemmoAuthModal(true, vemmoAuthClickedLink);
  }
  await tolerate("Handling what was shared", Promise.all([followed, takeHandedIn()]));
}

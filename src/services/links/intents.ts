import { alertService } from "@/core/alerts";
import { mayShowChats } from "@/core/appLock";
import { logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { shareSignature } from "@/core/helpers/json";
import { askModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { device, type SharedFile } from "@/device";
import { FileTooLargeError } from "@/device/errors";
import { openVemmoAuthModal, shareMediaFromVemmoQuonMismatch } from "./companion";
import { getURLData } from "./invitations";
import { companionShareIn, kindOfLink } from "./kinds";
import { handleBizLink } from "./launch";

export interface SharedText {
  type: "text";
  value: string;
}

export type SharedItem = SharedText | SharedFile;

declare module "@/core/modals" {
  interface ModalProps {
    ShareMediaModal: {
      /** All of one kind: the first decides. */
      data: readonly SharedItem[];
      /** It is a message of the app, as opposed to something handed in from outside. */
      forwarding?: boolean;
      callBack(): void;
    };
  }
}

let lastOffered = "";

/** Asks into which chats the texts or files should go. */
export function showShareModal(data: readonly SharedItem[], { forwarding = false } = {}): void {
  void askModal("ShareMediaModal", "callBack", { data, forwarding });
}

/** Offers shared files, but not the same ones twice running; tells whether it did. */
export function openSharedContentModal(data: readonly SharedFile[] | undefined): boolean {
  if (!data?.length) return false;
  const signature = shareSignature(data);
  if (signature === lastOffered) return false;
  lastOffered = signature;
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

function followLink(link: string): Promise<void> {
  const kind = kindOfLink(link);
  // A business link stays, and leads to its sign-in after every unlock.
  if (kind === "business") return handleBizLink(link);
  globalState.clickedLink = null;
  return kind === "companionShare" ? followCompanionShare(link) : getURLData(link);
}

async function offerSharedFiles(): Promise<void> {
  try {
    const files = await device.links.onReceivingIntent(globalState.directoryUrl);
    if (files.length === 0) return;
    lastOffered = "";
    openSharedContentModal(files);
  } catch (error) {
    if (!(error instanceof FileTooLargeError)) throw error;
    alertService.show(translateText("FILE_SHOULD_BE_LESS_SIZE", error.userInfo.limitMb));
  }
}

/** Handles what came from outside while the app was locked. Never rejects. */
export async function checkIfAnyIntentReceived(): Promise<void> {
  const { clickedLink, vemmoAuthClickedLink } = globalState;
  // A link would tell who the friends are. It waits for the real PIN.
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
  try {
    await Promise.all([followed, offerSharedFiles()]);
  } catch (error) {
    logFailure("Handling what was shared", error);
  }
}

import { mayShowChats } from "@/core/appLock";
import { inBackground, writeLogToFile } from "@/core/debugLog";
import { backupEngine } from "@/core/engines/backup";
import { globalState } from "@/core/globalState";
import { device } from "@/device";
import { signInFor } from "@/services/links/companion";
import { receiveHandedIn } from "@/services/links/handedIn";
import { checkIfAnyIntentReceived } from "@/services/links/intents";
import { companionShareIn, kindOfLink, linkCarriedBy } from "@/services/links/kinds";
import { handleBizLink } from "@/services/links/launch";
import { parseJson } from "@/wire/json";

const RESTORE_MARKER = "restoreBackup=";

function restoreFolderIn(link: string): string {
  const encoded = link.slice(link.indexOf(RESTORE_MARKER) + RESTORE_MARKER.length);
  const text = new URLSearchParams(`folder=${encoded.replaceAll("+", "%2B")}`).get("folder") ?? "";
  const folder = text.startsWith('"') ? parseJson(text) : text;
  return typeof folder === "string" ? folder : "";
}

/** Under a lock, or with nobody signed in, it waits for the unlock or the home screen. */
async function followIfOpen(): Promise<void> {
  const isOpen = globalState.currentUser && globalState.currentRoute !== "intializing";
  if (isOpen && mayShowChats()) await checkIfAnyIntentReceived();
}

/** A link that reached the running app. */
export async function handleOpenedLink(address: string): Promise<void> {
  const link = linkCarriedBy(address);
  if (!link) return writeLogToFile("Dropped an address that carries no link");
  if (link.includes(RESTORE_MARKER)) {
    await backupEngine.ask((backup) => backup.offerRestoreFrom(restoreFolderIn(link)));
    return;
  }

  const kind = kindOfLink(link);
  if (kind === "business" && mayShowChats()) return handleBizLink(link);
  if (kind === "channel" || kind === "ignored") return;
  const share = kind === "companionShare" ? companionShareIn(link) : undefined;
  if (kind === "companionShare" && !share) return writeLogToFile("Dropped a malformed share link");

  globalState[kind === "companionSignIn" ? "vemmoAuthClickedLink" : "clickedLink"] = link;
  if (share && !globalState.currentUser) signInFor({ userNumber: share.userNumber });
  await followIfOpen();
}

/** Whom it is for is settled at once, whoever unlocks the app in the end. */
async function followHandedIn(): Promise<void> {
  await receiveHandedIn();
  await followIfOpen();
}

export function listenForLinks(): void {
  device.links.onURL((address) => inBackground("Following a link", handleOpenedLink(address)));
  device.links.onSharedIn(() => inBackground("Offering what was dropped", followHandedIn()));
  inBackground("Receiving what was shared", receiveHandedIn());
}

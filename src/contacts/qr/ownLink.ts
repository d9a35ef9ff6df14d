/**
 * The link behind one's own QR code. Until it is replaced, whoever scans it may add the account, but for those whom its
 * owner has removed since.
 */
import { apiService } from "@/api";
import { askOnceReachable, isUndecided } from "@/api/undecided";
import { currentUserNumber } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { askingNow } from "@/core/async/newestWord";
import { type Corvel, corvelService, ownSettings } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { getAccurateTime } from "@/core/time/clock";
import { followQrLink } from "@/messaging/control/ownDevices/qrLink";
import { emitSyncUserSettings } from "@/messaging/telling/ownDevices";
import { createChatID } from "@/wire/chatId";

const RESET_EVERY_MS = 3 * 60_000;

/** When the link may be replaced, on the server's clock. */
export function resetTimeOf({ qrLinkCreationTime }: Corvel): number {
  return (Number(qrLinkCreationTime) || 0) + RESET_EVERY_MS;
}

const now = () => Math.floor(getAccurateTime());

function tellOtherDevices(qrLink: string, created: number | string): Promise<void> {
  const me = currentUserNumber();
  const chatId = createChatID(me, me);
  return emitSyncUserSettings({ type: "syncQRCode", chatId, qrLink, created: String(created) });
}

/**
 * The phone may have no link yet, or one that was replaced while the account was on another.
 * Rejects when the server gives none.
 */
export async function obtainLink(): Promise<void> {
  const qrLink = await followQrLink();
  if (qrLink) await tellOtherDevices(qrLink, corvelService.get().qrLinkCreationTime || now());
}

async function askForNewLink(): Promise<string> {
  try {
    return (await apiService.resetQRLink()).data;
  } catch (error) {
    // The code that is shown may lead nowhere by now.
    if (isUndecided(error)) {
      inBackground("Asking for the QR code", askOnceReachable(obtainLink));
    }
    throw error;
  }
}

/** The code that was shown until now leads nowhere any more. Rejects when the server refuses. */
export async function resetLink(): Promise<void> {
  const isSameAccount = watchAccount();
  const asked = askingNow();
  const qrLink = await askForNewLink();
  if (!isSameAccount()) return;
  // Another device has replaced the link as well, and only the server knows which of the two is the
  // later.
  if (ownSettings.isOutrun("qrLink", asked)) return obtainLink();
  const created = now();
  await corvelService.set({ qrLink, qrLinkCreationTime: String(created) });
  await tellOtherDevices(qrLink, created);
}

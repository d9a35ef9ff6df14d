import { showMessage } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { listText, translateText } from "@/core/texts";
import { openQuickChat, openQuickGroupChat } from "@/services/chat/opening";
import { nameOfTarget, type Target } from "./target";

export function openTarget(target: Target): Promise<void> {
  if (target.kind === "group") return openQuickGroupChat(target.chatId);
  const partner = target.kind === "person" ? target.friend : corvelService.get();
  return openQuickChat(target.chatId, partner);
}

/** One chat opens after a message has gone there, unless it is on screen. */
export function targetToOpen([only, ...others]: readonly Target[]): Target | undefined {
  return others.length === 0 && only?.chatId !== globalState.currentChat ? only : undefined;
}

/**
 * Where no chat opens, nothing else would say that it went, and where to. A video takes long to copy. By then somebody
 * may have entered a decoy PIN, or signed the account out, and with nobody signed in there is no lock to hide names.
 */
export function tellOfForwarding(targets: readonly Target[], isSameAccount: () => boolean): void {
  if (isConcealing() || !isSameAccount()) return;
  const names = listText(targets.map(nameOfTarget));
  showMessage(translateText("FORWARDED_TO", names), "success");
}

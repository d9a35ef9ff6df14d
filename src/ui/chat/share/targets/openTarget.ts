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
 * Where no chat opens, nothing else would say that it went, and where to. A video takes long to copy, and
 * a decoy PIN may have been entered by then.
 */
export function tellOfForwarding(targets: readonly Target[]): void {
  if (isConcealing()) return;
  const names = listText(targets.map(nameOfTarget));
  showMessage(translateText("FORWARDED_TO", names), "success");
}

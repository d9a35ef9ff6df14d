import { isAppLocked, isConcealing, onceUncovered } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { letPinOpenList, whenStartHurried } from "@/core/state/startedUp";
import { isActive } from "@/core/time/idle";
import { getFirstConversations } from "@/db/conversations/chatList";
import { unlockIfWaived } from "@/services/lock/lock";
import { hasConcealingPin } from "@/services/security/pinMeaning";
import { oncePainted } from "@/ui/kit/oncePainted";
import { tables } from "@/ui/shell/tables";
import { firstScreenShown, revealApp } from "../firstScreen";
import { holdEngines } from "../loadEngines";
import { isStartInFront } from "./listOpen";
import { nobodyWaits } from "./nobodyWaits";
import { noteStartingTap, showTappedChatFirst } from "./tappedFirst";

/**
 * The chat list is drawn behind the lock while somebody types the PIN. It is out of the document there. Where a PIN
 * conceals, the list that it opens has to be drawn after it, and so has the real one.
 */
export async function openBehindLock(): Promise<void> {
  if (hasConcealingPin(corvelService.get())) return;
  const isSameAccount = watchAccount();
  await firstScreenShown();
  const chats = await getFirstConversations();
  // A tapped notification may have opened its chat there already.
  const isFirst = !globalState.isMovedForward && isStartInFront();
  if (!isFirst || !isSameAccount() || !isAppLocked() || isConcealing()) return;
  globalState.isMovedForward = true;
  navigationEmit({ type: "reset", routeName: Screens.messages, params: { chats } });
}

/**
 * What the engines do as they start would come between a PIN and the list that it opens. Where a PIN conceals, no list
 * opens ahead of them, and the phone may have to go online at once.
 */
async function letTypingEnd(isTyping: boolean): Promise<void> {
  const hasBegun = isActive() && !hasConcealingPin(corvelService.get());
  if (isTyping || hasBegun) await nobodyWaits();
}

/** Nobody is asked for the PIN. A lockout that is due waits for the engines. */
async function showList(): Promise<void> {
  await Promise.race([unlockIfWaived(), whenStartHurried()]);
  if (isStartInFront() && !isAppLocked()) return;
  revealApp();
  await new Promise<void>((resolve) => void oncePainted(resolve));
}

/**
 * Ahead of the engines, which take a cheap phone long. While somebody is typing the PIN, or isn't asked for it, they wait
 * until the list is painted for him. The chat of a tapped notification needs them, and nobody sees the list before it.
 */
export async function bringList(first: "lock" | "list", isTyping = false): Promise<void> {
  const leading = noteStartingTap();
  try {
    await tables.routes.messages?.view.load();
  } catch {
    // Whoever opens it hears of it.
    return;
  }
  const isLed = await leading;
  if (isLed && first === "list") return showTappedChatFirst();
  letPinOpenList();
  if (first === "list") {
    const shown = showList();
    holdEngines(() => shown);
    return shown;
  }
  const unlocked = new Promise<void>((resolve) => isLed && onceUncovered(resolve));
  holdEngines(() => Promise.race([letTypingEnd(isTyping), whenStartHurried(), unlocked]));
  // For whoever is typing, the list comes at one go once his PIN is judged. Begun before, it would be drawn twice.
  if (!isTyping) inBackground("Drawing the chat list", openBehindLock());
}

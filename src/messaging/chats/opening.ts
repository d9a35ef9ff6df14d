import { delay } from "@/core/async/deadline";
import { EListners } from "@/core/channels";
import type { CallFollowUp } from "@/core/channels/calls";
import { logFailure } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { ExpectedError } from "@/wire/expected";
import type { FriendProfile } from "@/wire/records/friend";
import { controlPorts } from "../control/ports";
import { createChatID } from "../friends/lookup";

const CHAT_OPENS_WITHIN_MS = 1000;

/** Never rejects. */
export async function openQuickChat(friend: FriendProfile): Promise<void> {
  try {
    await controlPorts.openQuickChat(createChatID(friend.userNumber), friend);
  } catch (error) {
    logFailure("Opening a chat", error);
  }
}

/** Resolves once the friend's chat hears what is asked of it. */
export async function openChatInFront(friend: FriendProfile): Promise<void> {
  const chatId = createChatID(friend.userNumber);
  if (globalState.currentChat !== chatId) await openQuickChat(friend);
  await delay(CHAT_OPENS_WITHIN_MS);
  // Whichever chat is open answers, so it must be this one.
  if (globalState.currentChat !== chatId) throw new ExpectedError("The friend's chat did not open");
}

/** Has the friend's chat send what was recorded after an unanswered call, or take a text. */
export async function initSendMessage(
  friend: FriendProfile,
  type: CallFollowUp["type"],
  voiceData?: unknown,
): Promise<void> {
  await openChatInFront(friend);
  emitLocalEvent(EListners.callNotAnswredListner, { type, voiceData });
}

export function openAddFriends(callback: () => void = () => {}): void {
  navigationEmit({
    type: "navigate",
    routeName: Screens.searchByYarvoNumber,
    params: { isIamHisFriend: false, callback },
  });
}

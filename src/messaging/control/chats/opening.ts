/** Opens a friend's chat from elsewhere, such as after a call. */
import { delay } from "@/core/async/deadline";
import { watchAccount } from "@/core/async/lateReplies";
import { until } from "@/core/async/until";
import { EListners } from "@/core/channels";
import type { CallFollowUp } from "@/core/channels/calls";
import { logFailure } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { chatInFront } from "@/core/state/chatInFront";
import { ExpectedError } from "@/wire/expected";
import type { FriendProfile } from "@/wire/records/friend";
import { createChatID } from "../../friends/lookup";
import { controlPorts } from "../ports";

const CHAT_SLIDES_IN_MS = 1000;
/** A phone that is slow, or hasn't shown a chat yet, takes a while. */
const CHAT_OPENS_WITHIN_MS = 20_000;
const CAUTION_LOOKED_AT_EVERY_MS = 250;

/** Never rejects. */
export async function openQuickChat(friend: FriendProfile): Promise<void> {
  try {
    await controlPorts.openQuickChat(createChatID(friend.userNumber), friend);
  } catch (error) {
    logFailure("Opening a chat", error);
  }
}

/**
 * Whoever has tapped his first chat during the call has the caution before him, for as long as he
 * reads, and then that chat. No other opens meanwhile.
 */
async function cautionRead(): Promise<void> {
  const isShown = () => globalState.currentRoute === Screens.QuonCaution;
  if (!isShown()) return;
  const isSameAccount = watchAccount();
  while (isShown()) await delay(CAUTION_LOOKED_AT_EVERY_MS);
  const isConfirmed = await until(chatInFront, (id) => id !== "", CHAT_OPENS_WITHIN_MS);
  if (!isConfirmed || !isSameAccount()) throw new ExpectedError("The caution was not confirmed");
}

/** Resolves once the friend's chat is open and listens to events. */
export async function openChatInFront(friend: FriendProfile): Promise<void> {
  const chatId = createChatID(friend.userNumber);
  const isOpen = () => globalState.currentChat === chatId;
  await cautionRead();
  if (chatInFront.get() !== chatId) {
    // The friend's profile lies over the chat.
    if (isOpen()) navigationEmit({ type: "poptotop" });
    await openQuickChat(friend);
    if (!isOpen()) throw new ExpectedError("The friend's chat did not open");
  }
  await delay(CHAT_SLIDES_IN_MS);
  // Whichever chat is in front acts on the event, so it must be this one.
  if (!(await until(chatInFront, (id) => id === chatId, CHAT_OPENS_WITHIN_MS))) {
    throw new ExpectedError("The friend's chat did not come to the front");
  }
}

/** Has the friend's chat send a video, or take a text. */
export async function initSendMessage(
  friend: FriendProfile,
  type: CallFollowUp["type"],
  voiceData?: unknown,
): Promise<void> {
  await openChatInFront(friend);
  emitLocalEvent(EListners.callNotAnswredListner, { type, voiceData });
}

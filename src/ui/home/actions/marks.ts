/** Pins, which the account's other devices take over. */
import { requireCurrentUser } from "@/core/account";
import { showMessage } from "@/core/alerts";
import { createKeyedQueue } from "@/core/async/serial";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { commitAndSync } from "@/messaging/telling/ownDevices";

/**
 * The text key of the notice names the number 4 as well, so both have to change together.
 */
const MOST_PINS = 4;
const NOTICE_MS = 2000;

/**
 * Puts the stored pins into the global state and returns that same array. A missing result counts
 * as no pins.
 */
export async function loadPinnedChats(): Promise<{ chatId: string }[]> {
  const pinned = (await dbService.getPinnedChats()) ?? [];
  globalState.pinnedChatIDs = pinned;
  return pinned;
}

const inTurn = createKeyedQueue();

/** Pins are changed one after the other, so that each counts those before it. */
export const setPinned = (chatId: string, isPinning: boolean): Promise<void> => {
  const account = requireCurrentUser();
  return inTurn(account, () => changePin(chatId, isPinning, account));
};

async function changePin(chatId: string, isPinning: boolean, account: string): Promise<void> {
  const pinned = await loadPinnedChats();
  // Pressed again, since nothing had happened yet.
  if (pinned.some((chat) => chat.chatId === chatId) === isPinning) return;
  // With three pins a fourth still passes; with four the next is refused before anything is stored
  // or sent. Unpinning is never held up here.
  if (isPinning && pinned.length >= MOST_PINS) {
    const text = translateText("YOU_CAN_PIN_ONLY_4_CHATS_AT_A_TIME");
    return showMessage(text, "neutral", { durationMs: NOTICE_MS });
  }

  // Unpinning carries an empty time. The flag travels as the text "true" or "false".
  const chatPinTime = isPinning ? String(getUniqueMessageTime()) : "";
  const pin = { type: "pinConversation", chatId, isPinned: String(isPinning), chatPinTime };
  await commitAndSync(() => dbService.setPin(chatId, chatPinTime, account), pin);
  // The global state still holds the list read before the change, so it is read again.
  await loadPinnedChats();
}

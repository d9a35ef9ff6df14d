/** Where live messages and waiting ones come together, and what happens to a chat whose messages can't be stored. */
import { currentUserNumber } from "@/core/account";
import { prefs } from "@/core/prefs";
import { sayNews } from "@/core/store";
import { translateText } from "@/core/texts";
import { formatUTCYYYYMMDD, getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { isDiskFull } from "@/device/errors";
import { reconnect } from "@/transport";
import { ExpectedError } from "@/wire/expected";
import type { Arrival, Road, Source } from "../arrivals/incoming";
import { earlierTurnsEnded } from "../arrivals/order";
import { createRetries } from "../retries";
import { mayStillRestore } from "./effects/changes";
import { takeIn } from "./intake";

export interface ChatArrivals {
  chatId: string;
  account: string;
  arrivals: readonly Arrival[];
  /** Null when there is nothing to take in after all. */
  findSource(): Promise<Source | null>;
  /**
   * The messages come from a later page of the batch, so they don't include those that a stalled
   * chat has left out.
   */
  isSequel?: boolean;
}

/**
 * Chats with a message that couldn't be stored, each by its account and id. Messages behind it stay
 * on the server too: an edit or a delete would find nothing to change.
 */
const stalled = new Set<string>();
const retries = createRetries("Fetching what could not be stored");

/** A connection's batch brings all that the server still holds, so no chat is behind any more. */
export function forgetStalls(): void {
  stalled.clear();
}

/**
 * Call it when the last page of the batch has come: the server can't bring back an erased message any more. Once a day
 * will do, since it looks through the notes of years.
 */
export async function forgetErasedMessages(account: string): Promise<void> {
  await earlierTurnsEnded();
  // A backup may wait for months, and would bring back what a friend has erased meanwhile.
  const isAllHere =
    stalled.size === 0 && currentUserNumber() === account && !mayStillRestore(account);
  const droppedOn = prefs.MARKERS_DROPPED_ON.of(account);
  const today = formatUTCYYYYMMDD(getAccurateTime());
  if (!isAllHere || droppedOn.get() === today) return;
  // First, since the account may leave this device meanwhile.
  droppedOn.set(today);
  await dbService.dropOldMarkers(account);
}

async function fetchAgain(): Promise<void> {
  if (stalled.size > 0) await reconnect();
}

/** Call it in the chat's turn. Messages for which it rejects stay on the server and are fetched again. */
export async function takeInChat(chat: ChatArrivals, road: Road): Promise<void> {
  const { account, arrivals } = chat;
  const key = `${account}:${chat.chatId}`;
  const isBehind = stalled.has(key) && (road !== "batch" || chat.isSequel);
  if (currentUserNumber() !== account || isBehind) return;
  try {
    if (prefs.ERASURE_OWED.of(account).get()) {
      throw new ExpectedError("What is stored now would go with the chats that are being erased");
    }
    const source = await chat.findSource();
    if (currentUserNumber() !== account) return;
    if (source) await takeIn(arrivals, source, road);
  } catch (error) {
    stalled.add(key);
    retries.schedule(account, key, fetchAgain);
    if (isDiskFull(error)) sayNews(translateText("NO_ROOM_FOR_MESSAGES"), { hideIcon: true });
    throw error;
  }
  stalled.delete(key);
  retries.reset(key);
}

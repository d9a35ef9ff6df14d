/** Where live messages and those that waited meet, and what becomes of a chat that takes none in. */
import { currentUserNumber } from "@/core/account";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { reconnect } from "@/transport";
import { ExpectedError } from "@/wire/expected";
import { createRetries } from "../retries";
import type { Arrival, Road, Source } from "./incoming";
import { takeIn } from "./intake";
import { earlierTurnsEnded } from "./turns";

export interface ChatArrivals {
  chatId: string;
  account: string;
  arrivals: readonly Arrival[];
  /** Null when there is nothing to take in after all. */
  findSource(): Promise<Source | null>;
  /** From a later page of what waited, so it doesn't bring back what a stall has left out. */
  isSequel?: boolean;
}

/**
 * Chats with a message that couldn't be stored, each by its account and id. Those behind it stay on
 * the server too: an edit or a delete would find nothing to change.
 */
const stalled = new Set<string>();
const retries = createRetries("Fetching what could not be stored");

/** A connection's batch brings all that the server still holds, so no chat is behind any more. */
export function forgetStalls(): void {
  stalled.clear();
}

/** To be called when the last page of what waited has come: none of it can bring back a message now. */
export async function forgetErasedMessages(account: string): Promise<void> {
  await earlierTurnsEnded();
  const isAllHere = stalled.size === 0 && currentUserNumber() === account;
  if (isAllHere) await dbService.dropOldMarkers(account);
}

async function fetchAgain(): Promise<void> {
  if (stalled.size > 0) await reconnect();
}

/** To be called in the chat's turn. What it rejects for stays on the server and is fetched again. */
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
    throw error;
  }
  stalled.delete(key);
  retries.reset(key);
}

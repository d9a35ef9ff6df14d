/** Where live messages and those that waited meet, and what becomes of a chat that takes none in. */
import { RefusalError, refusalCode } from "@/api/errors";
import { currentUserNumber } from "@/core/account";
import { disconnectSocket, InitSocket } from "@/transport";
import type { FriendRecord } from "@/wire/records/friend";
import { getFreindFromServerAndUpdateToDB } from "../friends/lookup";
import { createRetries } from "../retries";
import type { Arrival } from "./arrival";
import type { Road } from "./incoming";
import { releaseMessage, takeIn } from "./intake";

const GONE_FOR_GOOD: ReadonlySet<unknown> = new Set(["friend_deleted", "friend_not_exists"]);

export interface ChatArrivals extends Pick<Arrival, "chatId" | "partner" | "account"> {
  arrivals: Arrival[];
  /** When the caller has his record at hand. */
  friend?: FriendRecord;
}

/**
 * Chats with a message that couldn't be stored. Those behind it stay on the server too: an edit or a
 * delete would find nothing to change, and a delivery report would cover the one that is missing.
 */
const stalled = new Set<string>();
const retries = createRetries("Fetching what could not be stored");

/** A batch brings all that the server still holds, so no chat is behind any more. */
export function forgetStalls(): void {
  stalled.clear();
}

/** The server hands over what waits at the start of a connection only. */
async function fetchAgain(): Promise<void> {
  if (stalled.size === 0) return;
  disconnectSocket();
  await InitSocket();
}

/** Null when his account is no more; rejects when the server couldn't say. */
async function findPartner({ partner }: ChatArrivals): Promise<FriendRecord | null> {
  try {
    return await getFreindFromServerAndUpdateToDB(partner);
  } catch (error) {
    if (error instanceof RefusalError && GONE_FOR_GOOD.has(refusalCode(error.data))) return null;
    throw error;
  }
}

/** To be called in the chat's turn. What it rejects for stays on the server and is fetched again. */
export async function takeInChat(chat: ChatArrivals, road: Road): Promise<void> {
  const { chatId, account, arrivals } = chat;
  if (currentUserNumber() !== account || (road !== "batch" && stalled.has(chatId))) return;
  try {
    const friend = chat.friend ?? (await findPartner(chat));
    if (currentUserNumber() !== account) return;
    if (friend) await takeIn(arrivals, friend, road);
    else for (const { message } of arrivals) releaseMessage(message);
  } catch (error) {
    stalled.add(chatId);
    retries.schedule(account, chatId, fetchAgain);
    throw error;
  }
  stalled.delete(chatId);
  retries.reset(chatId);
}

/** Where live messages and waiting ones come together, and what happens to a chat whose messages can't be stored. */
import { currentUserNumber } from "@/core/account";
import { paced } from "@/core/async/paced";
import { EListners } from "@/core/channels";
import { createStore } from "@/core/createStore";
import { logFailure } from "@/core/debugLog";
import { subscribeTo } from "@/core/events";
import { prefs } from "@/core/prefs";
import { isSocketConnected } from "@/core/state/socket";
import { sayNews, takeBackNews } from "@/core/store";
import { translateText } from "@/core/texts";
import { formatUTCYYYYMMDD, getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { device } from "@/device";
import { isDiskFull } from "@/device/errors";
import { reconnect } from "@/transport";
import { ExpectedError } from "@/wire/expected";
import type { Arrival, Road, Rule, Source } from "../arrivals/incoming";
import { earlierTurnsEnded, inChatOrder } from "../arrivals/order";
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

interface Waiting {
  chat: ChatArrivals;
  road: Road;
}

/**
 * Chats with a message that couldn't be stored, each by its account and id. Messages behind it stay
 * on the server too: an edit or a delete would find nothing to change.
 */
const stalled = new Set<string>();
const retries = createRetries("Fetching what could not be stored");

/** By the same keys, what waits for room on this phone. */
const lackingRoom = new Map<string, Waiting>();
/** Erasing a long chat takes a while, and makes room all along. */
const ROOM_GROWS_MS = 1000;
/** Room that is made outside the app is told to nobody. */
const LOOKS_AGAIN_MS = 30_000;

/** The account for whose messages this phone has no room; the empty text while there is some. */
export const accountWithoutRoom = createStore("");

function tellOfRoom(): void {
  accountWithoutRoom.set("");
  takeBackNews(translateText("NO_ROOM_FOR_MESSAGES"));
}

/** A connection's batch brings all that the server still holds, so no chat is behind any more. */
export function forgetStalls(): void {
  stalled.clear();
  lackingRoom.clear();
}

/**
 * The server can't bring back an erased message any more. Once a day will do, since this looks through the notes of
 * years.
 */
async function forgetErasedMessages(account: string): Promise<void> {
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

/** Call it when the last page of the batch has come. */
export async function settleBatch(account: string): Promise<void> {
  await earlierTurnsEnded();
  // What had found no room may have been erased by its author since.
  if (lackingRoom.size === 0) tellOfRoom();
  await forgetErasedMessages(account);
}

async function fetchAgain(): Promise<void> {
  if (stalled.size > 0) await reconnect();
}

async function takeInNow(
  { account, arrivals, findSource }: ChatArrivals,
  road: Road,
  take = takeIn,
): Promise<void> {
  if (prefs.ERASURE_OWED.of(account).get()) {
    throw new ExpectedError("What is stored now would go with the chats that are being erased");
  }
  const source = await findSource();
  if (source && currentUserNumber() === account) await take(arrivals, source, road);
}

/** Takes in some of the messages. The server keeps its copies of them, which come again in their place. */
const takeAhead =
  (isMeant: (rule: Rule) => boolean): typeof takeIn =>
  (arrivals, source, road) => {
    const ahead = arrivals.filter(({ message }) => {
      const rule = source.ruleFor(message.type);
      return rule !== undefined && isMeant(rule);
    });
    return takeIn(ahead, { ...source, acknowledge() {}, reportUnreadable() {} }, road);
  };

/** They may make the very room that is lacking. */
const obeyErasures = takeAhead((rule) => "erases" in rule);
/** Without the erasures among them: each would count as room made, and have all this tried again without end. */
const storeWhatFits = takeAhead((rule) => "decode" in rule);

/** The chats that are to be erased may be there still because the disk is full. */
const isLackingRoom = (error: unknown, account: string) =>
  isDiskFull(error) || prefs.ERASURE_OWED.of(account).get();

/** True also after a failure of another kind, such as one of the line: a new connection may mend that. */
async function findsRoom({ chat, road }: Waiting): Promise<boolean> {
  try {
    await inChatOrder(chat.chatId, () => takeInNow(chat, road, storeWhatFits));
    return true;
  } catch (error) {
    logFailure("Taking in what found no room", error);
    return !isLackingRoom(error, chat.account);
  }
}

async function hasFoundRoom(): Promise<boolean> {
  for (const waiting of lackingRoom.values()) {
    if (currentUserNumber() !== waiting.chat.account) return false;
    if (await findsRoom(waiting)) return true;
  }
  return false;
}

/**
 * To a full phone a new connection brings the same again, and it closes what is open there. So no clock begins one: the
 * rest is fetched once one of the messages has found room here.
 */
const fetchingIntoRoom = paced(
  "Fetching what found no room",
  async () => {
    if ((await hasFoundRoom()) && isSocketConnected()) await fetchAgain();
  },
  { delayMs: ROOM_GROWS_MS },
);
subscribeTo(EListners.roomMade, () => lackingRoom.size > 0 && fetchingIntoRoom.request());

const lookingForRoom = paced(
  "Looking for room",
  async () => {
    if (lackingRoom.size === 0) return;
    lookingForRoom.request();
    // The settings that had no room either are the smallest thing to try.
    await device.settings.flush();
    fetchingIntoRoom.request();
  },
  { delayMs: LOOKS_AGAIN_MS },
);

/** Call it in the chat's turn. Messages for which it rejects stay on the server and are fetched again. */
export async function takeInChat(chat: ChatArrivals, road: Road): Promise<void> {
  const { account } = chat;
  const key = `${account}:${chat.chatId}`;
  const isBehind = stalled.has(key) && (road !== "batch" || chat.isSequel);
  if (currentUserNumber() !== account) return;
  if (isBehind) return road === "live" ? takeInNow(chat, road, obeyErasures) : undefined;
  try {
    await takeInNow(chat, road);
  } catch (error) {
    stalled.add(key);
    if (isLackingRoom(error, account)) {
      const isNews = isDiskFull(error) && lackingRoom.size === 0;
      if (isNews) sayNews(translateText("NO_ROOM_FOR_MESSAGES"), { hideIcon: true });
      if (isDiskFull(error)) accountWithoutRoom.set(account);
      lackingRoom.set(key, { chat, road });
      lookingForRoom.request();
    } else retries.schedule(account, key, fetchAgain);
    throw error;
  }
  stalled.delete(key);
  lackingRoom.delete(key);
  retries.reset(key);
  // Another app may have made room, too.
  if (lackingRoom.size > 0) fetchingIntoRoom.request();
  else tellOfRoom();
}

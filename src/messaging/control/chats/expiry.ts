/** Ends the disappearing messages of all chats, open or not, for every account on the phone. */
import { currentUserNumber } from "@/core/account";
import { createKeyedQueue } from "@/core/async/serial";
import { EListners } from "@/core/channels";
import { inBackground, tolerate } from "@/core/debugLog";
import { subscribeTo } from "@/core/events";
import { getAccurateTime } from "@/core/time/clock";
import { isClockInDoubt } from "@/core/time/serverClock";
import { dbService } from "@/db";
import { commitAndTell } from "@/transport";
import { partnerInChat } from "@/wire/chatId";
import { emitDeleteForMeMessageArray, emitGroupDeleteForMe } from "../../send/notices";
import { controlPorts } from "../ports";
import { clearExpiredBubbleMessagesForChat } from "./timers";

/** Timers stand still while a phone sleeps, so a long wait is taken in steps, by the clock. */
const LONGEST_WAIT_MS = 1000;
const RETRY_AFTER_MS = 30_000;
/** An app that was awake would have removed the message by then. */
const OVERLOOKED_MS = 60_000;

/**
 * If a message is long overdue, the phone was off or asleep, or its clock has been set ahead, which
 * would remove messages too early. So the server is asked for the time. False if it hasn't confirmed it: then
 * this phone's clock holds, and for this phone alone.
 */
async function mayTrustClock(): Promise<boolean> {
  const deadline = await dbService.getNextDeadline();
  const overdueMs = deadline === null ? -1 : getAccurateTime() - deadline;
  const mustAsk = overdueMs >= OVERLOOKED_MS || (overdueMs >= 0 && isClockInDoubt());
  return mustAsk ? controlPorts.isTimeCertain() : !isClockInDoubt();
}

type Expired = Awaited<ReturnType<typeof dbService.getExpiredMessages>>[number];

function tellOwnDevices({ chatId, messages }: Expired): void {
  for (const author of new Set(messages.map(({ user }) => user))) {
    const createds = messages.flatMap(({ user, created }) => (user === author ? created : []));
    emitGroupDeleteForMe(chatId, author, createds);
  }
}

/**
 * Tells nobody, as the members have clocks of their own. So have the account's other devices, but
 * there the clock of somebody else's message stands still until it is read there too.
 */
async function removeFromGroup(expired: Expired, isTold: boolean): Promise<void> {
  const { account, chatId, messages } = expired;
  const remove = () => clearExpiredBubbleMessagesForChat(chatId, messages, account);
  const received = messages.filter(({ isMine }) => !isMine);
  if (!isTold || received.length === 0 || (await dbService.isOnlyDevice(account))) return remove();
  const removed = commitAndTell(remove, () => tellOwnDevices({ ...expired, messages: received }));
  await tolerate("Removing a group's expired messages", removed);
}

async function removeExpired(now: number, isCertain: boolean): Promise<void> {
  for (const expired of await dbService.getExpiredMessages(now)) {
    const { account, chatId, messages } = expired;
    const partner = partnerInChat(chatId, account);
    // Nobody is told while the account isn't signed in.
    const isTold = isCertain && account === currentUserNumber();
    if (!partner) {
      await removeFromGroup(expired, isTold);
      continue;
    }
    // The partner has a clock of his own, which waits until he has seen the message.
    const seen = messages.filter(({ isMine, isBubbleMsgSeen }) => !isMine || isBubbleMsgSeen);
    const createds = seen.map(({ created }) => created);
    if (isTold && createds.length > 0) emitDeleteForMeMessageArray(partner, createds);
    await clearExpiredBubbleMessagesForChat(chatId, messages, account);
  }
}

/** Removes the messages that ran out while the app was closed, then each further one when it is due. */
export function watchExpiry(): () => void {
  const inTurn = createKeyedQueue();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isStopped = false;

  function waitUntilPast(deadline: number | null): void {
    clearTimeout(timer);
    if (isStopped || deadline === null) return;
    const left = deadline - getAccurateTime();
    const next = left < 0 ? sweep : () => waitUntilPast(deadline);
    timer = setTimeout(next, Math.min(Math.max(left + 1, 0), LONGEST_WAIT_MS));
  }

  async function sweepOnce(): Promise<void> {
    // This timer stays if the sweep fails, or leaves something behind.
    waitUntilPast(getAccurateTime() + RETRY_AFTER_MS);
    const isCertain = await mayTrustClock();
    // Taken first: what the clock makes up for from here on isn't mended yet.
    const now = getAccurateTime();
    // Set once more: if the clock has just been set back, the first timer would be days away.
    waitUntilPast(now + RETRY_AFTER_MS);
    // Where it fails, as on a full disk, messages would seem to be older than they are, and go too early.
    await dbService.mendStampsBehind();
    await removeExpired(now, isCertain);
    const deadline = await dbService.getNextDeadline();
    if (deadline === null || deadline >= now) waitUntilPast(deadline);
  }

  function sweep(): void {
    inBackground("Removing expired messages", inTurn("sweep", sweepOnce));
  }

  const unsubscribe = subscribeTo(EListners.bubbleClockStarted, sweep);
  sweep();
  return () => {
    isStopped = true;
    clearTimeout(timer);
    unsubscribe();
  };
}

import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { paced } from "@/core/async/paced";
import { createSharedRuns } from "@/core/async/serial";
import { writeLogToFile } from "@/core/debugLog";
import { dbService } from "@/db";
import { callIdIn, deletedCall, findTimeOfSameCall } from "@/db/messages/callMessages";
import { wasErased } from "@/db/messages/delete/markers";
import { ECallType } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { numberFrom, userNumberFrom } from "@/wire/fields";
import { isOn, recordFrom } from "@/wire/json";
import { type MessageDraft, type MessageKey, messageFrom } from "@/wire/records/message";
import { idOfNote, writtenAt } from "@/wire/time";
import { draftOf, sideOf } from "../../arrivals/draft";
import type { FromFriend, PairHandler } from "../../arrivals/fromFriend";
import type { Decoder } from "../../arrivals/incoming";
import { refreshCallLogs } from "../../chats/callHistory";
import { listLocally } from "../../outbox/establish";
import { isNativeProcessed } from "../../state";
import { emitSeenMessageEvent } from "../../telling/readSync";
import { signalNewMessages } from "../announce";

type Call = Record<string, unknown>;

/** A call message holds its entry for the call log, or is nothing but that entry. */
function entryOf(call: Call): Call {
  return call.logData ? recordFrom(call.logData) : call;
}

const isPlacedBy = (account: string, call: Call) => userNumberFrom(entryOf(call).from) === account;

/** A friend may tell of hundreds at once. */
const askForCalls = createSharedRuns<Awaited<ReturnType<typeof apiService.getCallLogs>>>();

/**
 * A friend's phone may tell of a call that this account has placed, when this one was killed in it. It could say so of
 * any call, so that has to be known here or to the server.
 */
async function isMadeUp({ friend, account, isOwnCopy }: FromFriend, call: Call): Promise<boolean> {
  if (isOwnCopy || !isPlacedBy(account, call)) return false;
  const id = callIdIn(call);
  const known = await dbService.getCallLogById(id);
  if (known?.caller === account && known.receiver === friend.userNumber) return false;
  const reply = await askForCalls(account, apiService.getCallLogs);
  if (reply.status === "error") throw new ExpectedError("The server doesn't say who placed a call");
  const isIt = (placed: (typeof reply.data)[number]) =>
    placed.id === id && placed.from === account && placed.receiver === friend.userNumber;
  return !reply.data.some(isIt);
}

/**
 * Whatever the entry claims, it is stored for this account, as a call between the two members of
 * this chat. False when it has the id of a call with somebody else, whose entry it would replace.
 */
async function logCall({ message, friend, account }: FromFriend, call: Call): Promise<boolean> {
  const id = callIdIn(call);
  const parties = [account, friend.userNumber];
  const stored = await dbService.getCallLogById(id);
  if (stored && ![stored.caller, stored.receiver].every((party) => parties.includes(party))) {
    return false;
  }

  const entry = entryOf(call);
  if (Object.keys(entry).length === 0) return true;
  const isOutgoing = isPlacedBy(account, call);
  await dbService.addCallLog({
    ...entry,
    id,
    dateAdded: String(Math.min(numberFrom(entry.dateAdded) || Infinity, Number(message.time))),
    from: isOutgoing ? account : friend.userNumber,
    receiver: isOutgoing ? friend.userNumber : account,
    callContainIDs: parties,
    isLogFor: account,
  });
  return true;
}

/** Thousands may have waited, and each count reads them all. */
const counting = paced("Counting missed calls", () => currentUserNumber() && refreshCallLogs(), {
  pauseMs: 500,
});

/** Once its notice is stored: no call counts without one. */
export async function countCall({ account }: FromFriend): Promise<void> {
  if (account === currentUserNumber()) counting.request();
}

/** The call's row is named by its time. */
export const decodeMissedCall: Decoder<FromFriend> = async (incoming) => {
  const { message, source, account } = incoming;
  const key = { ...message, created: message.time };
  if (await dbService.isMessageKnown(key, account)) return "known";
  const opened = await source.decrypt(message);
  const call = recordFrom(opened?.text);
  if (!opened || (await isMadeUp(incoming, call)) || !(await logCall(incoming, call))) {
    return "unreadable";
  }
  return { ...draftOf(incoming, opened.text), created: key.created };
};

/** The call has rung out here without a line, and another device of the account has answered it. */
async function correctMissed(
  incoming: FromFriend,
  call: Call,
  notice: MessageDraft,
): Promise<void> {
  const { account } = incoming;
  await dbService.storeAnsweredCall(notice, account);
  await dbService.setLastMessageOnMessageDelete(notice.conversationId, account);
  await logCall(incoming, call);
  await countCall(incoming);
}

/** Its caller may tell of it long after it was read here, and the account's other devices hear of it only now. */
async function tellIfRead(call: MessageKey, id: string, account: string): Promise<void> {
  const noted = await dbService.getMessagebyCreated(call, account);
  // One that was taken out of its chat counts as read, whatever else is unread there.
  if (!noted?.renderTime || noted.showLogInChat) return;
  const { conversationId, time } = noted;
  // The server drops a mark if one that reaches further still waits there.
  const hasNews = await dbService.hasNews(conversationId, account);
  const last = hasNews ? noted : await dbService.getLastReadMessage(conversationId);
  if (account !== currentUserNumber()) return;
  emitSeenMessageEvent(conversationId, last?.time || time, id);
}

async function addCall(incoming: FromFriend, call: Call, notice: MessageDraft): Promise<void> {
  const { friend, account } = incoming;
  if (!(await logCall(incoming, call)) || !call.callDuration) return;
  const isMine = notice.isMine === true;
  // If the chat was erased since, the server doesn't bring it back. A stranger's chat may have to
  // wait among the requests.
  const unless = wasErased(messageFrom(notice), account);
  if (isMine || friend.isInMyContacts) await listLocally(friend.userNumber, account, unless);
  await dbService.addMessage(notice, { callNotMissed: isMine || !isOn(call.missed), account });
  signalNewMessages(incoming);
  await countCall(incoming);
}

/** Comes from the other phone or, for a call on another device of this account, from that device. */
export const processAcceptedCall: PairHandler = async (incoming) => {
  const { message, source, friend, account } = incoming;
  // Either of the two may have ended the call. Its row bears the friend's number all the same, and its id dates the call in
  // the call list, so what was dated ahead stands where it came.
  const named = { user: friend.userNumber, created: idOfNote(writtenAt(message)) };
  if (await dbService.isMessageKnown({ ...message, ...named }, account)) return "done";
  const opened = await source.decrypt(message);
  if (!opened) return "done";

  const call = recordFrom(opened.text);
  const id = callIdIn(call);
  if (!isNativeProcessed(id, account) && (await isMadeUp(incoming, call))) return "done";
  // A call's notice is never waiting to be sent from here, whichever phone it comes from.
  const toldOf = { ...named, ...sideOf(isPlacedBy(account, call)), isMsgSent: true };
  const notice = { ...draftOf(incoming, opened.text), ...toldOf };
  const ownTime = await findTimeOfSameCall(id, { ...message, ...named }, account);
  const isMissedHere = ownTime && (await dbService.getCallLogById(id))?.status === ECallType.MISSED;
  if (isMissedHere && !isOn(call.missed)) {
    await correctMissed(incoming, call, { ...notice, created: ownTime });
  } else if (
    ownTime ||
    isNativeProcessed(id, account) ||
    (await dbService.isMessageMarked(deletedCall(id, account), account))
  ) {
    const { created } = message;
    writeLogToFile(`Skipping duplicate acceptedCall (native already processed) ${created}`);
    if (isMissedHere) await tellIfRead({ ...notice, created: ownTime }, id, account);
  } else {
    await addCall(incoming, call, notice);
  }
  return "done";
};

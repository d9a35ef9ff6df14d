import { createKeyedQueue } from "@/core/async/serial";
import { getAccurateTime } from "@/core/clock";
import { inBackground, logFailure } from "@/core/debugLog";
import { dbService } from "@/db";
import { parseJson } from "@/wire/json";
import { isAccepted } from "@/wire/socket/replies";
import { type Link, type Receipt, SocketDownError } from "../connection/link";
import { transportPorts as ports } from "../ports";

/** A stored event that is older than this is no longer worth sending. */
const PENDING_LIFE_MS = 48 * 60 * 60 * 1000;
/** A dead connection looks alive for most of a minute, and the app may be closed before then. */
const OVERDUE_MS = 1000;
const TYPING_EVENTS = ["typing", "stopTyping"];

export interface OutgoingEvent extends Partial<Receipt> {
  account: string;
  eventName: string;
  /** JSON text, so that what the caller does to its record afterwards changes nothing. */
  eventData: string;
}

const queue = createKeyedQueue();
/** Sending, storing, replaying and deleting take turns, so a stored event has one sender. */
const inTurn = (what: string, step: () => Promise<unknown>) =>
  inBackground(what, queue("outbox", step));

let link: Link | undefined;
/** Who still waits for the reply to a stored event, by its row. */
const waitingByRow = new Map<number, OutgoingEvent>();

const isTypingNotice = (eventName: string) => TYPING_EVENTS.includes(eventName);

function openLinkOf(account: string): Link | undefined {
  return link?.account === account && link.isOpen() ? link : undefined;
}

/** Gives its row, or nothing when it couldn't be stored. */
async function store(event: OutgoingEvent): Promise<number | undefined> {
  const { account, eventName, eventData, onReply, onLost } = event;
  try {
    const id = await dbService.addPendingsocketEvents({
      eventName,
      eventData,
      eventFor: account,
      hasCallback: onReply !== undefined,
      dateAdded: getAccurateTime(),
    });
    if (onReply) waitingByRow.set(id, event);
    return id;
  } catch (error) {
    logFailure(`Storing ${eventName}`, error);
    onLost?.(error);
    return undefined;
  }
}

async function forget(id: number | undefined, account: string): Promise<void> {
  if (id === undefined) return;
  waitingByRow.delete(id);
  await dbService.deletePendingSocketEvent(id, account);
}

function sendUntilAcknowledged(event: OutgoingEvent, over: Link): void {
  const { account, eventName, eventData } = event;
  let row: Promise<number | undefined> | undefined;
  function keep(): void {
    clearTimeout(overdue);
    row ??= queue("outbox", () => store(event));
  }
  const overdue = setTimeout(keep, OVERDUE_MS);
  over.send(eventName, parseJson(eventData), {
    onReply(reply) {
      clearTimeout(overdue);
      if (row) inTurn(`Forgetting ${eventName}`, async () => forget(await row, account));
      event.onReply?.(reply);
    },
    onLost: keep,
  });
}

/** Sends the event, and stores it for the next connection unless the server acknowledges it. */
export function sendOrStore(event: OutgoingEvent): void {
  const { account, eventName, eventData } = event;
  inTurn(`Sending ${eventName}`, async () => {
    const open = openLinkOf(account);
    if (isTypingNotice(eventName)) return open?.send(eventName, parseJson(eventData));
    return open ? sendUntilAcknowledged(event, open) : store(event);
  });
}

/** Sends the event on the connection that stands, or not at all. */
export function sendOnce(event: OutgoingEvent & Receipt, form: "send" | "sendBare" = "send"): void {
  inTurn(`Sending ${event.eventName}`, async () => {
    const open = openLinkOf(event.account);
    if (open) open[form](event.eventName, parseJson(event.eventData), event);
    else event.onLost(new SocketDownError());
  });
}

/** A row goes only once the server has acknowledged it; until then every connection sends it. */
async function emitPendingSocketEvents(over: Link): Promise<void> {
  const rows = await dbService.getPendingSocketEvents(over.account);
  const oldest = getAccurateTime() - PENDING_LIFE_MS;
  for (const { id, eventName, eventData, dateAdded } of rows) {
    const finish = () => {
      const waiting = waitingByRow.get(id);
      inTurn(`Forgetting ${eventName}`, () => forget(id, over.account));
      return waiting;
    };
    if (isTypingNotice(eventName) || dateAdded < oldest) {
      finish()?.onLost?.(new SocketDownError("The event waited too long for a connection"));
      continue;
    }
    const data = parseJson(eventData);
    over.send(eventName, data, {
      onReply(reply) {
        finish()?.onReply?.(reply);
        if (!isAccepted(reply)) return;
        inBackground(`Following ${eventName}`, ports.processReplayedEvent(eventName, data));
      },
      onLost: (error) => logFailure(`Replaying ${eventName}`, error),
    });
  }
}

/** New events wait until `online` settles, so that none overtakes the stored ones. */
export function openOutbox(connected: Link, online: Promise<unknown>): void {
  inTurn("Replaying stored events", async () => {
    await online;
    link = connected;
    await emitPendingSocketEvents(connected);
  });
}

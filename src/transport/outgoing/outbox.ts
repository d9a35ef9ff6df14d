/** The socket's queue: events leave in order, and a stored one stays until the server has it. */
import { currentUserNumber } from "@/core/account";
import { createKeyedQueue } from "@/core/async/serial";
import { isHeldForPin, oncePinHolds } from "@/core/changedPin";
import { inBackground, logFailure } from "@/core/debugLog";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import type { IfRefused } from "@/db/messages/ifRefused";
import type { Hold, PendingSocketEvent } from "@/db/pendingEvents";
import { parseJson } from "@/wire/json";
import { isAccepted, isOverruled, isPutOff } from "@/wire/socket/replies";
import { type Link, type Receipt, SocketDownError } from "../link/link";
import { transportPorts as ports } from "../ports";
import { isWorthSending, type Keeping } from "./keeping";
import { noteTold } from "./untold";

export interface OutgoingEvent extends Partial<Receipt> {
  account: string;
  eventName: string;
  /** JSON text, so that what the caller does to its record afterwards changes nothing. */
  eventData: string;
}

export interface Wait extends Receipt {
  isOver(): boolean;
}

interface Telling {
  hold?: Hold | undefined;
  ifRefused?: IfRefused | undefined;
}

const PUT_OFF_MS = 30_000;

const queue = createKeyedQueue();
/** Sending, replaying and deleting take turns, so that no event overtakes another. */
const inTurn = (what: string, step: () => Promise<unknown>) =>
  inBackground(what, queue("outbox", step));

interface Connection {
  link: Link;
  openedAt: number;
  /** The stored events that have been sent on this connection. */
  sentRows: Set<number>;
  /** Calls that send again the events that the server couldn't take yet. */
  putOff: (() => void)[];
}

let current: Connection | undefined;
/** Rows that the server has answered, but that are still stored, since a full disk refuses to delete them. */
const answered = new Set<number>();
/** The events whose senders still wait for a reply, by the row under which they are stored. */
const waitingByRow = new Map<number, OutgoingEvent>();
/** Set while `commitAndTell` collects its events. */
let telling: Telling | undefined;

function openLinkOf(account: string): Link | undefined {
  return current?.link.account === account && current.link.isOpen() ? current.link : undefined;
}

async function store(event: OutgoingEvent, told?: Telling): Promise<PendingSocketEvent> {
  const row = {
    eventName: event.eventName,
    eventData: event.eventData,
    eventFor: event.account,
    hasCallback: event.onReply !== undefined,
    dateAdded: getAccurateTime(),
    tellsOfChange: told !== undefined,
    isUndoable: told?.ifRefused !== undefined,
  };
  const id = await dbService.addPendingsocketEvents({ ...row, ...told });
  if (event.onReply) waitingByRow.set(id, event);
  return { ...row, id };
}

function giveUp(event: OutgoingEvent, error: unknown): void {
  logFailure(`Storing ${event.eventName}`, error);
  event.onLost?.(error);
}

async function remove({ id, eventFor }: PendingSocketEvent): Promise<void> {
  answered.add(id);
  await dbService.deletePendingSocketEvent(id, eventFor);
  answered.delete(id);
}

/** Forgets a stored event, and gives the one whose sender still waits for a reply. */
function forget(event: PendingSocketEvent): OutgoingEvent | undefined {
  const { id, eventName } = event;
  noteTold(event);
  const waiting = waitingByRow.get(id);
  waitingByRow.delete(id);
  inTurn(`Forgetting ${eventName}`, async () => {
    // Not waited for: the next replay reads after this, and the next event needn't wait for the disk.
    inBackground(`Forgetting ${eventName}`, remove(event));
    current?.sentRows.delete(id);
  });
  return waiting;
}

/** The event stays stored until its change is undone here: after a kill, it is refused once more. */
async function undo(event: PendingSocketEvent, reply: unknown): Promise<void> {
  const isAwaited = waitingByRow.has(event.id);
  await ports.undoRefusedEvent(event, isAwaited);
  forget(event)?.onReply?.(reply);
}

function repeatPutOff({ putOff }: Connection): void {
  for (const send of putOff.splice(0)) send();
}

/** Sends the row once on each connection, whether its own turn or the replay comes first. */
function sendRow(row: PendingSocketEvent, onAccepted?: (data: unknown) => void): void {
  const { id, eventName, eventData, eventFor } = row;
  const over = current;
  if (!over || !openLinkOf(eventFor) || over.sentRows.has(id)) return;
  if (isHeldForPin()) return void oncePinHolds("events", replayAll);
  over.sentRows.add(id);
  const data = parseJson(eventData);
  const send = () =>
    over.link.send(eventName, data, {
      onReply(reply) {
        if (isPutOff(reply)) {
          if (over.putOff.push(send) === 1) setTimeout(repeatPutOff, PUT_OFF_MS, over);
          return;
        }
        if (row.isUndoable && !isAccepted(reply) && !isOverruled(reply)) {
          return inBackground(`Undoing ${eventName}`, undo(row, reply));
        }
        forget(row)?.onReply?.(reply);
        if (isAccepted(reply)) onAccepted?.(data);
      },
      onLost: (error) => logFailure(`Sending ${eventName}`, error),
    });
  // What was put off goes first. Else the server might have space again for a second edit, and not for the first.
  if (row.tellsOfChange) repeatPutOff(over);
  send();
}

async function sendAndStoreIfLost(event: OutgoingEvent): Promise<void> {
  const keep = () => store(event).catch((error: unknown) => giveUp(event, error));
  const link = openLinkOf(event.account);
  if (!link) return void (await keep());
  link.send(event.eventName, parseJson(event.eventData), {
    onReply: (reply) => event.onReply?.(reply),
    onLost: keep,
  });
}

function storeAndSend(event: OutgoingEvent, told?: Telling): void {
  const storing = store(event, told).catch((error: unknown) => {
    // The commit's failure is for its caller to report.
    if (told) event.onLost?.(error);
    return null;
  });
  if (told?.hold) return;
  inTurn(`Sending ${event.eventName}`, async () => {
    const row = await storing;
    if (row) sendRow(row);
    // A full disk doesn't silence the phone, so the event is sent unstored. But a change that
    // wasn't made isn't told.
    else if (!told) await sendAndStoreIfLost(event);
  });
}

/** Sends the event on this connection or a later one, until the server acknowledges it. */
export function sendOrStore(event: OutgoingEvent, keeping: Keeping): void {
  const { account, eventName, eventData } = event;
  const what = `Sending ${eventName}`;
  if (keeping === "never") {
    inTurn(what, async () => openLinkOf(account)?.send(eventName, parseJson(eventData)));
  } else if (keeping === "whenLost" && !telling) inTurn(what, () => sendAndStoreIfLost(event));
  else storeAndSend(event, telling);
}

/** Sends the event on the connection that stands, or not at all; never after its caller gave up. */
export function sendOnce(event: OutgoingEvent & Wait, form: "send" | "sendBare" = "send"): void {
  inTurn(`Sending ${event.eventName}`, async () => {
    const open = !event.isOver() && openLinkOf(event.account);
    if (open) open[form](event.eventName, parseJson(event.eventData), event);
    else event.onLost(new SocketDownError());
  });
}

/**
 * Makes a change and stores the events that `tell` emits in one commit: after a kill there are both
 * or neither. Each of the two counts up to its first wait, so read and encrypt beforehand. Events with
 * a `hold` stay until `dbService.releaseHeldEvents` gives them out. `ifRefused` says how the
 * change is undone if the server refuses one.
 */
export function commitAndTell<Result>(
  change: () => Promise<Result>,
  tell: () => void,
  kept: Telling = {},
): Promise<Result> {
  return dbService.inOneCommit(({ statements }) => {
    telling = kept;
    try {
      tell();
    } finally {
      telling = undefined;
    }
    const first = statements.length;
    const changing = change();
    if (statements.slice(first).some(({ readOnly }) => !readOnly)) return changing;
    return changing.then(() => {
      throw new TypeError("A change has to write before it waits, or it misses its commit");
    });
  });
}

const replayAll = () =>
  inTurn("Replaying stored events", () => emitPendingSocketEvents(currentUserNumber()));

/**
 * Afterwards the event's effect is applied here again: the state that the server sent at the start
 * of this connection may have undone it.
 */
function replay(row: PendingSocketEvent): void {
  const { eventName } = row;
  sendRow(row, (data) =>
    inBackground(`Following ${eventName}`, ports.processReplayedEvent(eventName, data)),
  );
}

/** For events that have just been released from their hold. */
export function sendReleased(rows: readonly PendingSocketEvent[]): void {
  for (const row of rows) {
    inTurn(`Sending ${row.eventName}`, async () => {
      const isFromBefore = current !== undefined && row.dateAdded <= current.openedAt;
      (isFromBefore ? replay : sendRow)(row);
    });
  }
}

async function emitPendingSocketEvents(account: string): Promise<void> {
  for (const row of await dbService.getPendingSocketEvents(account)) {
    // An answered event that is sent again would undo a later one that is no longer stored.
    if (answered.has(row.id)) inBackground(`Forgetting ${row.eventName}`, remove(row));
    else if (isWorthSending(row, getAccurateTime())) replay(row);
    else {
      forget(row)?.onLost?.(new SocketDownError("The event waited too long for a connection"));
    }
  }
}

/** New events wait until `online` settles, so that none overtakes the stored ones. */
export function openOutbox(link: Link, online: Promise<unknown>): void {
  inTurn("Replaying stored events", async () => {
    await online;
    current = { link, openedAt: getAccurateTime(), sentRows: new Set(), putOff: [] };
    await emitPendingSocketEvents(link.account);
  });
}

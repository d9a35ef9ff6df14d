import { currentUserNumber } from "@/core/account";
import { withDeadline } from "@/core/async/deadline";
import { socketEmitter } from "@/core/commands";
import { onAccountLeft } from "@/core/corvel";
import { isSocketConnected } from "@/core/state/socket";
import { ExpectedError } from "@/wire/expected";
import { SocketDownError } from "../link/link";
import { keepingOf } from "./keeping";
import { type OutgoingEvent, sendOnce, sendOrStore, type Wait } from "./outbox";

const REPLY_DEADLINE_MS = 15_000;

export interface WaitOptions {
  deadlineMs?: number;
}

/**
 * Asks for a connection where there is none, since somebody has something to say. By a command: the
 * phone may be held offline.
 */
function prepare(eventName: string, data: unknown, account = currentUserNumber()): OutgoingEvent {
  if (account && account === currentUserNumber() && !isSocketConnected()) {
    socketEmitter({ type: "initSocket", payload: { initSocket: true } });
  }
  return { account, eventName, eventData: JSON.stringify(data) ?? "" };
}

/** What comes after the wait would else be done in the name of whoever signs in next. */
export function endWithAccount<Reply>(reply: Promise<Reply>): Promise<Reply> {
  let stop = () => {};
  const left = new Promise<never>((_, reject) => {
    stop = onAccountLeft(() => reject(new SocketDownError("The account has left")));
  });
  return Promise.race([reply, left]).finally(stop);
}

function waitForReply(
  eventName: string,
  { deadlineMs = REPLY_DEADLINE_MS }: WaitOptions,
  send: (wait: Wait) => void,
): Promise<unknown> {
  if (!currentUserNumber()) return Promise.reject(new SocketDownError("Nobody is signed in"));
  const deadline = performance.now() + deadlineMs;
  const isOver = () => performance.now() > deadline;
  const reply = new Promise((onReply, onLost) => send({ onReply, onLost, isOver }));
  return endWithAccount(withDeadline(reply, deadlineMs, `The reply to ${eventName}`));
}

/** `emitSocketEvent` for work that began under `account` and may have outlived its session. */
export function emitAs(account: string, eventName: string, data: unknown): void {
  if (account) sendOrStore(prepare(eventName, data, account), keepingOf(eventName, data));
}

/**
 * Sends now, or after the next connection of this account, across restarts. An event whose connection
 * ends before the server has acknowledged it is sent again, so it must be safe to repeat. One
 * that tells of a change to the database is emitted inside `commitAndTell`.
 */
export function emitSocketEvent(
  eventName: string,
  data?: unknown,
  onReply?: (reply: unknown) => void,
): void {
  if (!currentUserNumber()) return;
  sendOrStore({ ...prepare(eventName, data), onReply }, keepingOf(eventName, data));
}

/** `emitSocketEvent`, resolving with the reply. The deadline ends the wait, not the event. */
export function emitAndWait(
  eventName: string,
  data?: unknown,
  options: WaitOptions = {},
): Promise<unknown> {
  return waitForReply(eventName, options, (receipt) =>
    sendOrStore({ ...prepare(eventName, data), ...receipt }, keepingOf(eventName, data)),
  );
}

/**
 * For questions, for events that must not be repeated, and for those that have a queue of their
 * own. Nothing is stored: rejects with a `SocketDownError` when there is no connection, or when it
 * ends first.
 */
export function askServer(
  eventName: string,
  data?: unknown,
  options: WaitOptions = {},
): Promise<unknown> {
  return waitForReply(eventName, options, (receipt) =>
    sendOnce({ ...prepare(eventName, data), ...receipt }),
  );
}

/** The devices of the own account. */
export async function getUserDevice(userNumber: string): Promise<unknown[]> {
  const eventName = "getUserDevices";
  const devices = await waitForReply(eventName, {}, (receipt) =>
    sendOnce({ ...prepare(eventName, { userNumber }), ...receipt }, "sendBare"),
  );
  if (!Array.isArray(devices) || devices.length === 0) throw new ExpectedError("No device found");
  return devices;
}

import { textFrom, userNumberFrom } from "@/wire/fields";
import { isRecord } from "@/wire/json";
import { LARGEST_FRAME, LINE_TEST } from "@/wire/socket/line";
import { Refusal } from "../refusal";
import { isSteps, type Steps } from "../steps";
import { createTally } from "../tally";
import { checkSession } from "./connecting/lifecycle";
import type { Hub } from "./hub";
import type { Connection } from "./line/connections";
import type { Router } from "./line/router";
import type { LaneTurn } from "./turns/lanes";

const SERVER_FAILED = { statusCode: "server_failed", message: "The server failed." };

const isDiskFault = (error: unknown) =>
  error instanceof Error && "code" in error && /^SQLITE_(FULL|IOERR|BUSY)/.test(String(error.code));

/** The length of a record that holds only texts, such as a sealed payload, without writing it out. */
function lengthOfTexts(value: unknown): number | null {
  if (!isRecord(value)) return null;
  let length = 0;
  for (const name in value) {
    const text = value[name];
    if (typeof text !== "string") return null;
    length += name.length + text.length;
  }
  return length;
}

function sizeOf(frame: unknown[]): number {
  const [event, payload] = frame;
  const length = frame.length === 2 ? lengthOfTexts(payload) : null;
  if (length !== null) return String(event).length + length;
  try {
    return JSON.stringify(frame).length;
  } catch {
    // Nested too deeply to be written out.
    return LARGEST_FRAME;
  }
}

/**
 * What phones send once more, of which nobody is notified. To a server that was put back to an earlier copy, thousands of
 * them say at the same moment what it has forgotten.
 */
const isRepeat = (payload: unknown): boolean =>
  isRecord(payload) && payload.isPendingMessage === true && !payload.pushData;

/** Names the chat that an event is about, with others of its kind. */
function chatOf(event: string, payload: unknown): string {
  const { groupId, to } = isRecord(payload) ? payload : {};
  return `${event} ${textFrom(groupId) || userNumberFrom(to)}`;
}

/** Not every event asks for one. */
function answer(callback: unknown, reply: unknown): void {
  if (typeof callback === "function") callback(reply);
}

export function serveEvents(hub: Hub, router: Router, connection: Connection): void {
  /** How many patient events wait, by chat. None from there passes them: an erasure would come before its message. */
  const patient = createTally();
  connection.socket.onAny((name: unknown, ...args: unknown[]) => {
    const event = String(name);
    const callback = typeof args.at(-1) === "function" ? args.pop() : undefined;
    if (event === LINE_TEST && args.length === 0) {
      connection.line.countSignal();
      answer(callback, true);
      return;
    }
    const size = sizeOf([event, ...args]);
    let payload: unknown;
    let steps: Steps<unknown> | undefined;
    const counted: (() => void)[] = [];
    let endPatience = () => {};
    function serve(): boolean {
      let reply: unknown;
      if (!steps) {
        if (!checkSession(hub, connection)) return false;
        payload ??= connection.codec.unwrap(args[0]);
        const chat = chatOf(event, payload);
        if (!turn.isPatient && (isRepeat(payload) || patient.of(chat) > 0)) {
          turn.isPatient = true;
          patient.add(chat, 1);
          endPatience = () => patient.add(chat, -1);
          hub.turns.afterCommit(() => hub.lanes.take(connection, size, turn));
          return false;
        }
        reply = router.serve(event, payload, connection);
        if (isSteps(reply)) steps = reply;
      }
      if (steps) {
        const { done, value } = steps.next();
        if (!done) return true;
        reply = value ?? { status: "ok" };
      }
      hub.turns.afterCommit(() => {
        endPatience();
        answer(callback, reply);
      });
      return false;
    }
    const turn: LaneTurn = {
      what: router.nameOf(event),
      work: () => hub.limiter.noting(counted, serve),
      onFailure(error) {
        endPatience();
        if (!(error instanceof Refusal))
          hub.settings.reportFault(JSON.stringify(event.slice(0, 50)), error);
        // Any answer ends the app's retries, and a disk that failed may work again. Until then the retries would use up
        // the account's share of the day.
        if (isDiskFault(error)) {
          for (const giveBack of counted) giveBack();
          connection.socket.conn.close();
          return;
        }
        const data = error instanceof Refusal ? error.data : SERVER_FAILED;
        answer(callback, router.refusesInWords(event) ? data.message : { status: "error", data });
      },
    };
    hub.lanes.take(connection, size, turn);
  });
}

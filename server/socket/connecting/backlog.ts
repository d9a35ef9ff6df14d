/** What a device has missed leaves in pages, each once the one before has arrived. */
import { EScoketEvents } from "@/wire/enums";
import { LINE_TEST } from "@/wire/socket/line";
import type { Steps } from "../../steps";
import type { InboxItem, InboxPart } from "../../store/inbox";
import { SECOND } from "../../time";
import { type Hub, inLane } from "../hub";
import type { Connection } from "../line/connections";
import { storedEvent } from "../post/post";

/** In bytes. Others decide how much there is to tell a phone, and a line for which too much piles up is cut. */
const MOST_AHEAD = 1024 * 1024;
/** Earlier releases of the app don't say what they have taken in. */
const SILENT_APP_TAKES_MS = 10 * SECOND;

function sendPage(hub: Hub, connection: Connection, part: InboxPart, items: InboxItem[]): void {
  const { store, post } = hub;
  if (part === "messages") {
    post.send(
      connection,
      EScoketEvents.GET_USER_ALL_MESSAGES,
      items.map(({ body }) => body),
    );
    return;
  }
  for (const { body, position } of items) {
    const { event, payload, isSentOnce } = storedEvent.parse(body);
    post.send(connection, event, payload);
    if (isSentOnce) store.inbox.removeAt(position);
  }
}

/** One part of the inbox, oldest first. */
export function* sendWaiting(
  hub: Hub,
  connection: Connection,
  part: InboxPart,
  upTo: number,
): Steps {
  let after = 0;
  while (true) {
    const { items, hasMore } = hub.store.inbox.takePage(connection, part, [after, upTo]);
    sendPage(hub, connection, part, items);
    if (!hasMore) return;
    after = items.at(-1)?.position ?? upTo;
    yield "arrival";
  }
}

/**
 * Calls `goOn` once the device says that it has taken in all that was sent to it, and never if its line dies. That our end
 * has nothing left means little: a slow line has it somewhere on the way, and the pings behind it.
 */
function afterArrival({ socket, codec, line }: Connection, goOn: () => void): void {
  let hasGoneOn = false;
  function goOnOnce(): void {
    if (!hasGoneOn) goOn();
    hasGoneOn = true;
  }
  socket.emit(LINE_TEST, codec.wrap(null), goOnOnce);
  line.departures.afterArrival(() => setTimeout(goOnOnce, SILENT_APP_TAKES_MS).unref());
}

/** As often as the line falls behind: what it was spared meanwhile stands in the next round. */
function* rounds(connection: Connection, begin: () => Steps): Steps {
  do {
    if (connection.isBehind) yield "arrival";
    connection.isBehind = false;
    yield* begin();
  } while (connection.isBehind);
}

/** Runs the steps turn by turn while `isServed`, and holds live events back until they have ended. */
export function handOver(
  hub: Hub,
  connection: Connection,
  begin: () => Steps,
  isServed: () => boolean,
): void {
  const { socket, line } = connection;
  const steps = rounds(connection, begin);
  const held: NonNullable<Connection["held"]> = [];
  connection.held = held;
  hub.turns.afterCommit(line.departures.leaveToGreeting);

  function release(): void {
    connection.held = null;
    hub.store.inbox.markHandedOver(connection);
    hub.turns.afterCommit(() => {
      line.greeting = line.unsent();
      for (const parcel of held) line.departures.add(parcel);
      line.held = 0;
    });
  }

  function step(): void {
    const { done, value } = steps.next();
    if (done) release();
    else {
      hub.turns.afterCommit(() => {
        if (value === "arrival" || line.unsent() > MOST_AHEAD) afterArrival(connection, goOn);
        else goOn();
      });
    }
  }

  const goOn = () =>
    inLane(hub, connection, () => {
      if (socket.connected && isServed()) step();
    });
  goOn();
}

/** What a device has missed leaves in pages, which wait for those before them to arrive. */
import { EScoketEvents } from "@/wire/enums";
import { LINE_TEST } from "@/wire/socket/line";
import type { Steps } from "../../steps";
import type { InboxPart } from "../../store/inbox";
import { MOST_BYTES } from "../../store/page";
import { SECOND } from "../../time";
import { type Hub, inLane } from "../hub";
import type { Backlog } from "../line/chatByChat";
import type { Connection } from "../line/connections";
import type { Parcel } from "../line/departures";
import { heldByChat } from "../line/held";
import { hasAnsweredIn } from "../post/gate";
import { storedEvent } from "../post/post";

/** In bytes. Others decide how much there is to tell a phone, and a line for which too much piles up is cut. */
const MOST_AHEAD = 1024 * 1024;
/**
 * Two pages are on their way at once, or the line would be idle in between. What others say meanwhile waits behind them, so
 * each is as much as the line takes in that time.
 */
const PAGE_TAKES_MS = 200;
/** In bytes. */
export const FIRST_PAGE = 16 * 1024;
const SMALLEST_PAGE = 4 * 1024;
/** Beside a flood, a slow line may take a second for each page. */
const LETS_PASS_EVERY_MS = 100;
/**
 * Of the account's share of the processor. If the line breaks, the next greeting needs the rest, and so does whatever the
 * owner does himself.
 */
const SHARE_FOR_PAGES = 0.5;
const LOOK_AGAIN_AFTER = 250;
/** Earlier releases of the app don't say what they have taken in. */
const SILENT_APP_TAKES_MS = 10 * SECOND;

/** The app waits for this event, even if nothing has come, and takes in what waited for groups behind the first. */
export function messagesFor(hub: Hub, connection: Connection, upTo: number): Backlog {
  const { store, post } = hub;
  const { account } = connection;
  let hasBegun = false;
  return {
    upTo,
    read: (after) => store.inbox.placesOf(connection, [after, upTo]),
    isAnswered: (chatId) => hasAnsweredIn(store, chatId, account),
    *send(positions, hasMore) {
      const bodies = store.inbox.take(positions).map(({ body }) => body);
      if (hasMore && hasBegun && bodies.length === 0) return false;
      hasBegun = true;
      post.send(connection, EScoketEvents.GET_USER_ALL_MESSAGES, bodies);
      return true;
    },
  };
}

/** One of the other parts of the inbox, oldest first. */
export function* sendWaiting(
  { store, post }: Hub,
  connection: Connection,
  part: InboxPart,
  upTo: number,
): Steps {
  let after = 0;
  while (true) {
    const stretch = [after, upTo] as const;
    const { items, hasMore } = store.inbox.takePage(
      connection,
      part,
      stretch,
      connection.pageBytes,
    );
    for (const { body, position } of items) {
      const { event, payload, isSentOnce } = storedEvent.parse(body);
      post.send(connection, event, payload);
      if (isSentOnce) store.inbox.removeAt(position);
    }
    if (!hasMore) return;
    after = items.at(-1)?.position ?? upTo;
    yield "page";
  }
}

/**
 * Calls `goOn` once the device says that it has taken in all that was sent to it, and never if its line dies. That our end
 * has nothing left means little: a slow line has it somewhere on the way, and the pings behind it.
 */
function watchArrivals(connection: Connection) {
  const { socket, codec, line } = connection;
  let arrived = line.sent();
  return function afterArrival(goOn: () => void): void {
    const [sent, sentAt] = [line.sent(), performance.now()];
    const onItsWay = sent - arrived;
    let hasGoneOn = false;
    function goOnWith(pageBytes: number): void {
      if (hasGoneOn) return;
      hasGoneOn = true;
      arrived = sent;
      connection.pageBytes = Math.min(MOST_BYTES, Math.max(SMALLEST_PAGE, pageBytes));
      goOn();
    }
    socket.emit(LINE_TEST, codec.wrap(null), () => {
      const took = Math.max(1, performance.now() - sentAt - line.departures.roundTrip());
      const fitting = (onItsWay / took) * PAGE_TAKES_MS;
      // Of little that comes at once, nothing tells how much the line would have taken.
      goOnWith(took < PAGE_TAKES_MS ? Math.max(connection.pageBytes, fitting) : fitting);
    });
    line.departures.afterArrival(() =>
      setTimeout(() => goOnWith(MOST_BYTES), SILENT_APP_TAKES_MS).unref(),
    );
  };
}

/** As often as the line falls behind: what it was spared meanwhile stands in the next greeting. */
function* greetings(hub: Hub, connection: Connection, begin: () => Steps): Steps {
  const { line, missed } = connection;
  do {
    // Whatever comes before the greeting begins stands in it, and would come twice.
    connection.left = null;
    if (connection.isBehind) {
      yield "arrival";
      // A short greeting has ended by the commit, and the connection lets go of this.
      const { held } = connection;
      hub.turns.afterCommit(() => {
        held?.splice(0);
        line.held = 0;
      });
    }
    connection.isBehind = false;
    missed.clear();
    hub.turns.afterCommit(line.departures.leaveToGreeting);
    yield* begin();
  } while (connection.isBehind);
}

/**
 * Runs the steps turn by turn while `isServed`, and holds live events back until they have ended, or at least until all
 * that waited in their chat has left.
 */
export function handOver(
  hub: Hub,
  connection: Connection,
  begin: () => Steps,
  isServed: () => boolean,
): void {
  const { socket, line } = connection;
  const steps = greetings(hub, connection, begin);
  const held: NonNullable<Connection["held"]> = [];
  connection.held = held;
  const afterArrival = watchArrivals(connection);
  let lastPage = Promise.resolve();

  /** What concerns the account as a whole belongs to no chat, and waits. */
  const mayPass = ({ chat }: Pick<Parcel, "chat">) =>
    chat !== "" && connection.left?.has(chat) === false;

  function letPass(): void {
    const passing = new Set<Parcel>();
    let ahead = line.unsent();
    for (const { parcels } of heldByChat(held.filter(mayPass))) {
      for (const parcel of parcels) {
        if (ahead > MOST_AHEAD) break;
        ahead += parcel.bytes;
        passing.add(parcel);
      }
    }
    if (passing.size === 0) return;
    const items = [...passing].flatMap(({ item }) => item ?? []);
    hub.store.inbox.markSomeHandedOver(connection, items);
    // At once, or what makes room before the commit would drop them, though they count as handed over.
    for (const parcel of held.splice(0)) {
      if (passing.has(parcel)) line.held -= parcel.bytes;
      else held.push(parcel);
    }
    hub.turns.afterCommit(() => {
      for (const parcel of passing) line.departures.add(parcel);
    });
  }

  function release(): void {
    connection.held = null;
    connection.left = null;
    hub.store.inbox.markHandedOver(connection);
    hub.turns.afterCommit(() => {
      line.greeting = line.unsent();
      for (const parcel of held) line.departures.add(parcel);
      line.held = 0;
    });
  }

  function step(): void {
    letPass();
    const { done, value } = steps.next();
    if (done) release();
    else {
      hub.turns.afterCommit(() => {
        if (value === "page") {
          void lastPage.then(goOnWithPages);
          lastPage = new Promise(afterArrival);
        } else if (value === "arrival" || line.unsent() > MOST_AHEAD) afterArrival(goOn);
        else goOn();
      });
    }
  }

  const goOn = () =>
    inLane(hub, connection, () => {
      if (socket.connected && isServed()) step();
    });

  function goOnWithPages(): void {
    if (hub.limiter.hasLeft("workMs", connection.account, SHARE_FOR_PAGES)) goOn();
    else setTimeout(goOnWithPages, LOOK_AGAIN_AFTER).unref();
  }

  /** What waits for no page needn't wait for the next one either. */
  function letPassMeanwhile(): void {
    const isOn = () => connection.held === held && socket.connected && isServed();
    setTimeout(() => {
      if (!isOn()) return;
      // Each turn counts as an event of the account.
      if (line.unsent() > MOST_AHEAD || !held.some(mayPass)) return letPassMeanwhile();
      inLane(hub, connection, () => {
        if (!isOn()) return;
        letPass();
        letPassMeanwhile();
      });
    }, LETS_PASS_EVERY_MS).unref();
  }

  letPassMeanwhile();
  // Before anything is on its way: so the answer tells how long the way is.
  hub.turns.afterCommit(line.departures.ask);
  goOn();
}

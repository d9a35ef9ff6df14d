import { EMsgTypes, EScoketEvents, ESocketChatConfigEvents } from "@/wire/enums";
import { LINE_TEST } from "@/wire/socket/line";
import { handleOf } from "../../security/deviceHandle";
import { findSession, forgetDevice } from "../../security/sessions";
import { MINUTE, SECOND } from "../../time";
import { type Hub, inTurn } from "../hub";
import type { Connection } from "../line/connections";
import { accountChannel, controlMessage } from "../messages/messages";
import { storedEvent } from "../post/post";
import { handOver } from "./backlog";
import { sendConfiguration, sendEmptyState, sendState } from "./greeting";
import { announcePresence } from "./presence";

/** A socket that is served no more stays open for this long, while the app renews its token. */
const LINGER = MINUTE;
/** For a device that takes an account over to say whether the last one is to erase its data. */
const MOVE_REPORT_WAIT = 30 * SECOND;
const SEEN_OFF_AGAIN_AFTER = 5 * SECOND;

function recordPresence(hub: Hub, device: Connection): void {
  const { devices } = hub.store;
  const { account } = device;
  const wasHere = devices.isConnected(account);
  devices.setConnected(device, hub.connections.servedOn(device).length > 0);
  if (devices.isConnected(account) !== wasHere) announcePresence(hub, device);
}

export function sendDeviceChange({ store, post }: Hub, connection: Connection): void {
  const { account } = connection;
  post.send(connection, EScoketEvents.DEVICE_CHANGED_EVENT, {
    clearData: store.devices.find(connection)?.clearData ?? false,
    to: account,
    udid: handleOf(store.devices.primaryOf(account)?.udid ?? ""),
  });
}

/** The account has a new holder, who has yet to say what becomes of the data on the last one. */
function isMoveUnderWay({ store }: Hub, { account }: Connection): boolean {
  return store.devices.primaryOf(account)?.lastSeen === null;
}

/** If a dying line loses the sign-out, that still waits for the next connection. */
function forgetOnceHeard(hub: Hub, connection: Connection): void {
  const { socket, codec } = connection;
  const forget = () => {
    // The device may have been linked anew meanwhile.
    if (hub.store.devices.find(connection)?.role === "replaced") forgetDevice(hub, connection);
  };
  hub.turns.afterCommit(() =>
    socket.emit(LINE_TEST, codec.wrap(null), () => inTurn(hub, connection, forget)),
  );
}

export const hasLostAccount = (hub: Hub, connection: Connection) =>
  checkSession(hub, connection) && connection.standing === "moved";

/** A device that was unlinked finds its sign-out waiting; any other has been replaced. */
export function turnAway(hub: Hub, connection: Connection): void {
  const [signOut] = hub.store.inbox.waitingFor(connection);
  if (signOut) {
    // The device may have been unlinked before it said its id.
    const { event } = storedEvent.parse(signOut.body);
    hub.post.send(connection, event, { deviceUdid: connection.udid });
    forgetOnceHeard(hub, connection);
  } else if (isMoveUnderWay(hub, connection)) {
    // The device acts on the first word and forgets the account, so that word has to be final.
    const tell = () => hasLostAccount(hub, connection) && sendDeviceChange(hub, connection);
    const timer = setTimeout(() => inTurn(hub, connection, tell), MOVE_REPORT_WAIT).unref();
    connection.socket.once("disconnect", () => clearTimeout(timer));
  } else {
    sendDeviceChange(hub, connection);
  }
}

const isServed = (hub: Hub, connection: Connection) =>
  checkSession(hub, connection) && connection.standing === "full";

function catchUp(hub: Hub, connection: Connection): void {
  if (connection.held) return;
  const steps = () => sendState(hub, connection);
  handOver(hub, connection, steps, () => isServed(hub, connection));
  hub.pushes.onArrive(connection);
  recordPresence(hub, connection);
}

/** For a connection that stands, and wasn't given all that has happened. */
export function greetAgain(hub: Hub, connection: Connection): void {
  if (isServed(hub, connection)) catchUp(hub, connection);
}

/** The oldest sockets go, since they are the likeliest to be dead. */
function makeWayFor({ connections, limiter, turns }: Hub, { account }: Connection): void {
  const served = connections.served(account);
  const surplus = Math.max(0, served.length - limiter.most("sockets"));
  for (const { line } of served.slice(0, surplus)) turns.afterCommit(line.cut);
}

export function arrive(hub: Hub, connection: Connection): void {
  hub.connections.add(connection);
  if (!checkSession(hub, connection)) return;
  if (connection.standing === "moved") {
    turnAway(hub, connection);
    return;
  }
  makeWayFor(hub, connection);
  sendConfiguration(hub, connection);
  if (connection.standing === "full") catchUp(hub, connection);
  else sendEmptyState(hub, connection);
}

function leave(hub: Hub, connection: Connection): void {
  if (!hub.connections.has(connection)) return;
  hub.connections.remove(connection);
  hub.turns.afterCommit(connection.line.departures.forget);
  hub.calls.onLeave(connection);
  hub.pushes.onLeave(connection);
  if (connection.wasServed) recordPresence(hub, connection);
}

/**
 * For a socket that has closed. Until that is stored its person is seen online, and nobody makes up for
 * what was lost with the line.
 */
export function seeOff(hub: Hub, connection: Connection): void {
  hub.turns.take({
    what: "leave",
    work: () => leave(hub, connection),
    onFailure(error) {
      hub.settings.reportFault("Seeing a device off", error);
      hub.connections.remove(connection);
      // On a full disk a phone comes and goes for hours. One of its sockets does for all.
      if (hub.connections.ofDevice(connection).some((other) => other.wasServed)) return;
      hub.connections.add(connection);
      setTimeout(() => seeOff(hub, connection), SEEN_OFF_AGAIN_AFTER).unref();
    },
  });
}

/** From now on the socket is given nothing and answered nothing. */
export function dismiss(hub: Hub, connection: Connection): void {
  leave(hub, connection);
  const { socket, line } = connection;
  line.isTrusted = false;
  const timer = setTimeout(line.cut, LINGER).unref();
  socket.once("disconnect", () => clearTimeout(timer));
}

function explainDismissal(hub: Hub, connection: Connection): void {
  const { store, post } = hub;
  const { account, udid, token } = connection;
  const holder = store.tokens.find(token);
  const isOwnToken = holder?.kind === "user" && holder.account === account && holder.udid === udid;
  if (!isOwnToken || store.accounts.get(account).state !== "blocked") {
    post.sendPlain(connection, EScoketEvents.INVALID_TOKEN);
    return;
  }
  const conversationId = accountChannel(account);
  post.send(connection, EScoketEvents.chatConfig, {
    type: ESocketChatConfigEvents.ADMIN_ACTION,
    from: account,
    to: account,
    conversationId,
    message: { ...controlMessage(hub, EMsgTypes.adminAction, { isBlocked: true }), conversationId },
  });
}

/** Brings the connection's standing up to date. False when it is not to be served any more. */
export function checkSession(hub: Hub, connection: Connection): boolean {
  if (!hub.connections.has(connection)) return false;
  const session = findSession(hub.store, connection.token);
  const isOwn = session?.account === connection.account && session.udid === connection.udid;
  if (!isOwn || session.standing === "recovery") {
    explainDismissal(hub, connection);
    dismiss(hub, connection);
    return false;
  }
  connection.standing = session.standing;
  if (session.standing !== "full") hub.turns.afterCommit(connection.line.departures.forget);
  connection.line.isTrusted = session.standing === "full" || session.standing === "closed";
  connection.line.account = connection.account;
  connection.line.udid = connection.udid;
  connection.wasServed ||= session.standing === "full";
  return true;
}

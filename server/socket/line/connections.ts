import type { Socket } from "socket.io";
import type { News } from "../../push/service";
import type { Standing } from "../../security/sessions";
import type { DeviceRef } from "../../store/devices";
import type { Codec } from "./codec";
import type { Parcel } from "./departures";
import type { Line } from "./lines";

/** One socket. Account and device are what its handshake claims, until its token is checked. */
export interface Connection extends DeviceRef {
  /** Null before the token is checked. */
  standing: Standing | null;
  /** The socket has been in full standing, so the moment it leaves is the device's "last seen". */
  wasServed: boolean;
  token: string;
  address: string;
  /** The device has just signed in, and knows no friends yet. */
  isFreshSignIn: boolean;
  /** The digests of the chats and groups that it knows from an earlier `INIT`; null in earlier releases. */
  heldEntries: ReadonlySet<string> | null;
  /** The digest of the configuration that it holds. Until it is told one, empty in earlier releases and as its app starts. */
  heldConfiguration: string;
  /** When it was last told of the friends that it lacked. */
  friendsSentAt: number;
  socket: Socket;
  line: Line;
  codec: Codec;
  /** The accounts whose comings and goings it is told. */
  watched: Set<string>;
  /** How much of what it has missed leaves at once. */
  pageBytes: number;
  /** While its backlog leaves, what happens meanwhile waits here. */
  held: Parcel[] | null;
  /** The chats of which some of that has yet to leave, or null while nobody knows. All others' news may pass it. */
  left: ReadonlySet<string> | null;
  /** The line is slow to take what was sent. Live events are left out until it has caught up, and the next greeting has them. */
  isBehind: boolean;
  /** While its backlog leaves, those are left out of these chats alone. */
  missed: Set<string>;
  /** The last few news of each chat and call that the device was given, newest first, in case the line is dead. */
  unheard: Map<string, Given[]>;
  /** When those were last looked through for what it has heard by now. */
  unheardCheckedAt: number;
}

/** Noted at each line of the device. */
export interface Given {
  news: News;
  inDoubtUntil: number;
}

const NONE: ReadonlySet<Connection> = new Set();

/** An app follows the one whose chat is open. Past this, whoever was asked for the longest ago is watched no more. */
const MOST_WATCHED = 200;

/** Whether it is given what happens at once. All else finds it later, as if it had been away. */
export function takesLive(connection: Connection): boolean {
  const { line, held } = connection;
  if (held) return false;
  if (line.unsent() - line.greeting > line.allowance) connection.isBehind = true;
  return !connection.isBehind;
}

/** Only these are given what is meant for the account. */
const isServed = ({ standing, socket }: Connection) => standing === "full" && socket.connected;

function createIndex() {
  const sets = new Map<string, Set<Connection>>();
  return {
    get: (account: string) => sets.get(account) ?? NONE,
    all: () => [...sets.values()].flatMap((set) => [...set]),
    add(account: string, connection: Connection): void {
      sets.set(account, (sets.get(account) ?? new Set<Connection>()).add(connection));
    },
    remove(account: string, connection: Connection): void {
      const set = sets.get(account);
      if (set?.delete(connection) && set.size === 0) sets.delete(account);
    },
  };
}

/** Who is connected. A device has two sockets while its dead one hasn't timed out. */
export function createConnections() {
  const byAccount = createIndex();
  const byWatched = createIndex();

  const served = (account: string) => [...byAccount.get(account)].filter(isServed);

  return {
    served,
    all: byAccount.all,
    has: (connection: Connection) => byAccount.get(connection.account).has(connection),
    ofDevice: ({ account, udid }: DeviceRef) =>
      [...byAccount.get(account)].filter((connection) => connection.udid === udid),
    servedOn: ({ account, udid }: DeviceRef) =>
      served(account).filter((connection) => connection.udid === udid),
    ofAccount: (account: string) => [...byAccount.get(account)],
    watchersOf: (account: string) => [...byWatched.get(account)].filter(isServed),

    add: (connection: Connection) => byAccount.add(connection.account, connection),

    watch(connection: Connection, account: string): void {
      const { watched } = connection;
      watched.delete(account);
      watched.add(account);
      byWatched.add(account, connection);
      const [oldest] = watched;
      if (watched.size <= MOST_WATCHED || oldest === undefined) return;
      watched.delete(oldest);
      byWatched.remove(oldest, connection);
    },

    remove(connection: Connection): void {
      byAccount.remove(connection.account, connection);
      for (const account of connection.watched) byWatched.remove(account, connection);
    },
  };
}

export type Connections = ReturnType<typeof createConnections>;

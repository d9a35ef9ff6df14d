import type { EventEmitter } from "node:events";
import type { IncomingMessage } from "node:http";
import type { ReadInTurn } from "./http/reading";
import type { UnderWay } from "./http/underWay";
import type { PushService } from "./push/service";
import type { Relay } from "./relay";
import type { GroupKeys } from "./security/groupKeys";
import type { Hasher } from "./security/hashing";
import type { Limiter } from "./security/limiter";
import type { Asker, Lookups } from "./security/lookups";
import type { Settings } from "./settings";
import type { Store } from "./store";
import type { DeviceRef } from "./store/devices";
import type { AwaitedFile } from "./store/fileClaims";

/** What happens beside the sockets and must reach them. Each is raised after its write. */
export interface ServerEvents {
  /** The account has left the device `udid` for `newUdid`. */
  deviceMoved: [DeviceRef & { newUdid: string; clearData: boolean }];
  /** Another device has taken the account over, and has yet to say what becomes of the data on the last one. */
  accountTaken: [{ account: string }];
  /** Another device is about to take the account over from this one, and waits until `onEnd` is called. */
  moveAhead: [DeviceRef & { onEnd: (isAllStored: boolean) => void }];
  /** The device's tokens are gone: it signed out or was unlinked. */
  sessionEnded: [DeviceRef];
  /** The account's phone has named the device as the one that is being linked. */
  deviceRegistered: [DeviceRef];
  /** The linked device has lost the account, and doesn't know yet. */
  deviceUnlinked: [DeviceRef];
  /** From the device `udid`, a setting was changed that the account's other devices show too. */
  recordChanged: [DeviceRef];
  /** The device has given the account another key. */
  keyChanged: [DeviceRef & Asker];
  /** By a link, the account and `other` have become contacts of each other. */
  befriended: [Asker & { other: string }];
  /** The account now hides whether it is here, or shows it again. */
  hidingChanged: [Asker];
  /** Some of the account's tokens may be good for less than before. */
  standingsChanged: [{ account: string }];
  /** Files have gone before these devices fetched them. */
  filesExpired: [AwaitedFile[]];
  /** What was withheld from the device until the mailed code may now be sent. */
  secondStepPassed: [DeviceRef];
}

/** What every family of routes and socket handlers works with. */
export interface Context {
  settings: Settings;
  store: Store;
  events: EventEmitter<ServerEvents>;
  /** One for HTTP and sockets together, so that a share can't be spent twice. */
  limiter: Limiter;
  lookups: Lookups;
  hasher: Hasher;
  groupKeys: GroupKeys;
  pushService: PushService;
  relay: Relay;
  /** The requests that are being answered. */
  underWay: UnderWay;
  /** How whatever comes on a connection is read. */
  readInTurn: ReadInTurn;
  /** Who a request or a socket's handshake comes from, as limits count it. */
  addressOf(request: IncomingMessage): string;
  /** In which network an account takes its turns, wherever it comes from. */
  networkFor(asker: Asker): string;
  /** The origin of links and file addresses. Known once the server listens. */
  publicUrl(): string;
}

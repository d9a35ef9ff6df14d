import { createPorts } from "@/core/ports";
import type { PendingSocketEvent } from "@/db/pendingEvents";
import type { Absence, NamedChat } from "@/wire/socket/init";

/**
 * Handlers are started in the order their events arrived, and not waited for. A payload is decrypted
 * and otherwise unchecked. A rejection is logged, and the next event is served.
 */
type Handler<Payload = unknown> = (payload: Payload) => unknown;

/** An entry of the list in `INIT` that names the account as a member. */
export type InitEntry = Record<string, unknown> & { chatId: string };

export interface TransportPorts {
  /** Resolves, and never rejects, once the events about chats that have come so far are dealt with. */
  earlierTurnsEnded(): Promise<void>;
  /** `chatConfig`. */
  chatConfigEventReceived: Handler;
  /** `convoConfig`. */
  processConversationListner: Handler;
  /**
   * Handles `GET_USER_ALL_MESSAGES`: what came while the phone was away, even when that is nothing.
   * It comes in pages, and all but a connection's first are sequels.
   */
  processAllMessages(page: unknown, isSequel: boolean): unknown;
  /** `USER_SPAM_CONVERSATIONS`. */
  processSpamRequests: Handler;
  /** `UPDATE_FRIENDS`, when it lists any. */
  processUserFriendsOnLogin: Handler<unknown[]>;
  /** `SYNC_USER_SETTINGS`. */
  processSyncUserSettings: Handler;
  /** `UPDATE_USER_REAL_TIMEINFO`. */
  updateFriendUserConfig: Handler;
  /** `UPDATE_USER_SETTING`. */
  processUpdateUserSetting: Handler;
  /** `DEVICE_CHANGED`. */
  processDeviceChanged: Handler;

  // The next two merge an entry of `INIT`, which came at `moment`. They are waited for, one entry at a time.
  processChatInit(entry: InitEntry, moment: number): unknown;
  processGroupInit(entry: InitEntry, moment: number): unknown;
  /** What `INIT` only names, once its entries have been given to be merged. */
  followNamedChats: Handler<readonly NamedChat[]>;
  /** Never rejects. */
  syncFriendOnSocketInit(): Promise<void>;
  repeatForgotten(absences?: readonly Absence[]): unknown;
  followConnection(openedAt: number): unknown;
  downloadPendingMarketingMessages(): unknown;
  /** The reply to `GET_REMEMBERED_MESSGES_COUNT`. */
  processRememberedAccountCount: Handler;
  /** This device is to erase an account that isn't signed in. */
  followOrders(): unknown;

  /** The server has accepted an event that had waited for a connection. */
  processReplayedEvent(eventName: string, data: unknown): Promise<void>;
  /** The server has refused an event that was stored with `ifRefused`. Nobody may await its answer any more. */
  undoRefusedEvent(event: PendingSocketEvent, isAwaited: boolean): Promise<void>;

  /** `REQUEST`, unless a call is in progress. */
  processCall: Handler;
  /** `ONCONFIGCHANGE`. */
  handleCallEvents: Handler;
  /** `GET_PENDING_CALL`, when it lists any. */
  processCallInitialCallEvent: Handler;

  /** `GROUP_CONFIG`. */
  processGroupListener: Handler;
  /** `GET_ALL_GROUP_MESSAGES`. */
  processGroupMessages: Handler;
  /** "groupCategoriesLocalized", when its status is "ok". */
  handleGroupCategoriesLocalized: Handler;

  /** `LOGOUTUSER` for this device. */
  leaveUnlinkedDevice(): unknown;
  /** The server gives this device no token any more. */
  leaveEndedSession(reason: { isForgotten: boolean }): Promise<void>;
  /** `LOGOUTUSER` for another device. */
  removeSpecificDevice(deviceUdid: string): unknown;
  applyAndroidScreenShotBlockAccess(): unknown;
  setAndroidScreenSecure(isSecure: false, isOnRequest: true): unknown;
}

export const [transportPorts, provideTransportPorts] = createPorts<TransportPorts>();

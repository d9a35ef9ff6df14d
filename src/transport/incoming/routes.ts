/*
 * Routes one server event by name to whatever must react to it. A presence event goes straight to
 * its local channel and ends there. Any other goes to its entry in the table or, failing that, to
 * the feature flags if it is one, and after that to the event's subscribers. Handlers are started
 * and not awaited, so they overlap, and what one throws or rejects with goes to `start`. The only
 * state held here is which connections have already brought a page of backlog.
 */
import * as z from "zod/mini";
import { EListners, presenceChannel, stopTypingChannel, typingChannel } from "@/core/channels";
import { writeLogToFile } from "@/core/debugLog";
import { backupEngine } from "@/core/engines/backup";
import { emitLocalEvent } from "@/core/events";
import { applyServerLayouts } from "@/core/server/serverLayouts";
import { isLineTaken } from "@/core/state/calls";
import { dbService } from "@/db";
import { device } from "@/device";
import { ECallConfigEventAction, EGroupEvents, EScoketEvents } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { isOn, listFrom, recordFrom } from "@/wire/json";
import { MOVE_AHEAD } from "@/wire/socket/moving";
import { isPresenceEvent } from "@/wire/socket/presence";
import { isAccepted } from "@/wire/socket/replies";
import { idShape, userNumberShape } from "@/wire/socket/shapes";
import type { Answer, Link } from "../link/link";
import { transportPorts as ports } from "../ports";
import { noteMissed } from "./conversations";
import { applyFeatureFlag, isFeatureFlagEvent } from "./featureFlags";
import { storeCallSettings, storeLinkTexts, storeMediaSession } from "./serverSettings";
import { start } from "./start";
import { subscribersOf } from "./subscriptions";

/** The connection that an event came on. */
type Origin = Pick<Link, "account" | "sendBare">;
/**
 * A route may return a promise: `start` adopts it, so a late rejection is handled like a direct
 * throw. Routes that need no link or answer simply declare fewer parameters.
 */
type Route = (payload: unknown, link: Origin, answer?: Answer) => unknown;

const fromSomebody = z.object({ from: userNumberShape });
/**
 * Parsed only to turn a call down, which needs the caller's number and the call's id.
 */
const callRequest = z.extend(fromSomebody, { data: z.object({ id: idShape }) });
const aboutDevice = z.object({ deviceUdid: z.string() });

/**
 * Both users of this list decide by its length: `onFriends` and the route for pending calls.
 */
const listIn = (payload: unknown) => listFrom(recordFrom(payload).data);

function onCallRequest(payload: unknown, link: Origin): unknown {
  // With the line free, the payload goes on unparsed, so the shape above can't stop a call from
  // ringing.
  if (!isLineTaken()) return ports.processCall(payload);
  const { from: to, data } = callRequest.parse(payload);
  // The two ends swap: a call with id 7 from A to B is answered with id 7, from B, to A. It leaves
  // on the link that the call came on, so under the right account. No receipt is given, so a reply
  // that can't be sent is dropped silently.
  return link.sendBare(EScoketEvents.ONCONFIGCHANGE, {
    id: data.id,
    from: link.account,
    action: ECallConfigEventAction.userBusy,
    to,
  });
}

async function onMoveAhead(_payload: unknown, _link: Origin, answer?: Answer): Promise<void> {
  // Stays undefined if the backup throws, and that is then the answer.
  let isAllStored: boolean | undefined;
  try {
    isAllStored = await backupEngine.ask((backup) => backup.backUpBeforeMove());
  } finally {
    // In `finally`, since the server waits for this answer: it must go out after a failure too.
    // The error still travels on to `start`.
    answer?.(isAllStored);
  }
}

/**
 * Keyed by the link object itself, so a new connection begins with a first page again, and an
 * ended link can be freed from memory. Every event of a connection must therefore bring the same
 * object.
 */
const linksWithBacklog = new WeakSet<Origin>();

function onBacklog(page: unknown, link: Origin): unknown {
  // Read before the link is added, or the first page would count as a sequel: page one gives
  // false, page two gives true.
  const isSequel = linksWithBacklog.has(link);
  linksWithBacklog.add(link);
  // Processing is begun first but not awaited, so `noteMissed` may run while it is still going on.
  // The work is returned so that its failure reaches `start`.
  const work = ports.processAllMessages(page, isSequel);
  noteMissed();
  return work;
}

/** An empty list is the server's way to ask for ours. */
function onFriends(payload: unknown): unknown {
  // No payload at all isn't an empty list, and so doesn't set off `updateFriendsOnSocket`.
  if (!payload) return;
  const friends = listIn(payload);
  return friends.length > 0
    ? ports.processUserFriendsOnLogin(friends)
    : dbService.updateFriendsOnSocket();
}

async function onLogout(payload: unknown): Promise<void> {
  const { deviceUdid } = aboutDevice.parse(payload);
  // The event names the device that was logged out. If it is this one, the phone itself leaves;
  // otherwise only that device's entry goes.
  if (deviceUdid === device.info.uniqueId) {
    await ports.leaveUnlinkedDevice();
    return;
  }
  await ports.removeSpecificDevice(deviceUdid);
  // Told only once the removal is done, so that listeners don't find the device still there. If
  // the removal fails, nothing is told.
  emitLocalEvent(EListners.UPDATE_SYNCED_DEVICE, { deviceUdid });
}

/**
 * Builds a handler whose channel depends on the sender, so only those who listen for that person
 * hear of it.
 */
function announceOn(channelOf: typeof typingChannel): Route {
  return (payload) => {
    const { from } = fromSomebody.parse(payload);
    emitLocalEvent(channelOf(from), { from });
  };
}

/**
 * A map, because the names come from the server: on a plain object, a name such as "constructor"
 * would find an inherited function.
 */
const ROUTES = new Map(
  Object.entries<Route>({
    // The arrows look up the port when an event arrives, not when this table is built, and pass it
    // the payload alone.
    [EScoketEvents.chatConfig]: (payload) => ports.chatConfigEventReceived(payload),
    [EScoketEvents.convoConfig]: (payload) => ports.processConversationListner(payload),
    [EScoketEvents.GET_USER_ALL_MESSAGES]: onBacklog,
    [EScoketEvents.USER_SPAM_CONVERSATIONS]: (payload) => ports.processSpamRequests(payload),
    typing: announceOn(typingChannel),
    stopTyping: announceOn(stopTypingChannel),

    [EScoketEvents.UPDATE_FRIENDS]: onFriends,
    [EScoketEvents.UPDATE_USER_REAL_TIMEINFO]: (payload) => ports.updateFriendUserConfig(payload),

    [EScoketEvents.UPDATE_USER_SETTING]: (payload) => ports.processUpdateUserSetting(payload),
    [EScoketEvents.SYNC_USER_SETTINGS]: (payload) => ports.processSyncUserSettings(payload),
    [EScoketEvents.LOGOUTUSER]: onLogout,
    [EScoketEvents.DEVICE_CHANGED]: (payload) => ports.processDeviceChanged(payload),
    [EScoketEvents.DEVICE_CHANGED_EVENT]: (payload) =>
      emitLocalEvent(EListners.DEVICE_CHANGE_EVENT, {
        clearData: isOn(recordFrom(payload).clearData),
        to: textFrom(recordFrom(payload).to),
        udid: textFrom(recordFrom(payload).udid),
      }),

    [MOVE_AHEAD]: onMoveAhead,

    [EScoketEvents.GET_TOKEN]: storeCallSettings,
    [EScoketEvents.REQUEST]: onCallRequest,
    [EScoketEvents.CALL]: (payload) => emitLocalEvent(EListners.call, payload),
    [EScoketEvents.ONCONFIGCHANGE]: (payload) => ports.handleCallEvents(payload),
    // An empty list means that no call is pending, and the port isn't bothered.
    [EScoketEvents.GET_PENDING_CALL]: (payload) =>
      listIn(payload).length > 0 && ports.processCallInitialCallEvent(payload),

    [EGroupEvents.GROUP_CONFIG]: (payload) => ports.processGroupListener(payload),
    [EGroupEvents.GET_ALL_GROUP_MESSAGES]: (payload) => ports.processGroupMessages(payload),
    groupCategoriesLocalized: (payload) =>
      isAccepted(payload) && ports.handleGroupCategoriesLocalized(payload),

    languages: storeLinkTexts,
    bucketConstants: storeMediaSession,
    [EScoketEvents.UI_LAYOUTS]: applyServerLayouts,
  }),
);

/** A handler that fails, on a malformed payload too, is logged and holds up nobody else. */
export function routeServerEvent(
  eventName: string,
  payload: unknown,
  link: Origin,
  answer?: Answer,
): void {
  // Returns before the log, the routes and the subscribers, so `listenSocketEvent` never hears a
  // presence event.
  if (isPresenceEvent(eventName)) {
    emitLocalEvent(presenceChannel(eventName), payload);
    return;
  }

  const what = `Handling ${eventName}`;
  const route = ROUTES.get(eventName);
  if (route) {
    writeLogToFile(what);
    start(what, () => route(payload, link, answer));
  } else if (isFeatureFlagEvent(eventName)) {
    start(what, () => applyFeatureFlag(eventName, payload));
  }
  // Runs whether or not there was a route. Adding or removing a subscriber replaces the stored
  // array, so one that does so in here doesn't disturb this loop.
  for (const subscriber of subscribersOf(eventName)) start(what, () => subscriber(payload));
}

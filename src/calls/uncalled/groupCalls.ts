/** Nothing in the app calls these. They are part of what this room offers. */

/** Calls between several: placing one, and what their server would say. Nothing starts either yet. */
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { EListners, type GroupCallRoom } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { handleCallPermissions } from "@/core/permissions";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { openGroupCallSocket } from "@/transport/groupCallSocket";
import { EGroupCallEvents } from "@/wire/enums";
import { textFrom, userNumberFrom, userNumbersFrom } from "@/wire/fields";
import { listFrom, recordFrom } from "@/wire/json";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import { rightToCall } from "../placing";
import { onNewUserAdded, requestToJoinCall } from "./participants";

/**
 * Undefined means that the call may go ahead; otherwise the result is the text to show.
 */
function refusalOf(friend: FriendProfile, isAudio: boolean): string | undefined {
  const right = rightToCall(friend, isAudio);
  if (right === "may") return undefined;
  if (right === "blockedByMe") return translateText("ALERT34");
  if (right === "blockedByFriend") return translateText("ALERT35");
  // Whatever right is left here means that the friend doesn't take this kind of call, and the text
  // names the number.
  const text = isAudio ? "NOT_ACCEPTING_AUDIO_CALLS" : "NOT_ACCEPTING_VIDEO_CALLS";
  return translateText(text, formatNumber(friend.userNumber));
}

/** Announces a room in which somebody is rung, or says why not. */
export async function placeGroupCall(friend: FriendProfile, isAudio: boolean): Promise<void> {
  const refusal = refusalOf(friend, isAudio);
  // The refusal comes before the permissions, so nobody is asked for a camera for a call that
  // can't be placed.
  if (refusal) return alertService.show(refusal);
  if ((await handleCallPermissions(isAudio)) !== "ok") return;
  const [own, other] = [currentUserNumber(), friend.userNumber];
  // The caller counts as connected from the start and the friend as ringing. Sound is on in either
  // case; a video call adds the picture. The room is named after the current time, as a string.
  const room: GroupCallRoom = {
    audio: true,
    video: !isAudio,
    roomName: String(getAccurateTime()),
    callContainIDs: [own, other],
    connected: [own],
    ringing: [other],
    disconnected: [],
    creator: own,
    incoming: false,
  };
  // Placing ends with this local event: whoever listens for it opens the call's window. Nothing is
  // sent to a server from here.
  emitLocalEvent(EListners.groupCallListners, { showModal: true, room });
}

/**
 * A flag may come as a boolean, a number or a string. Anything else counts as off, including the
 * string "true".
 */
const isOne = (flag: unknown) => flag === true || flag === 1 || flag === "1";
/**
 * Rooms come as a list under data, and the callers here use the first of them.
 */
const roomsIn = (payload: unknown) => listFrom(recordFrom(payload).data);

/**
 * Turns the server's loosely typed room into the same shape that placeGroupCall builds, so one
 * listener can serve both. The two differ in incoming, which is true here.
 */
function roomFrom(payload: unknown): GroupCallRoom {
  const room = recordFrom(roomsIn(payload)[0]);
  return {
    audio: isOne(room.audio),
    video: isOne(room.video),
    roomName: textFrom(room.id) || textFrom(room.roomName),
    callContainIDs: userNumbersFrom(room.callContainIDs),
    connected: userNumbersFrom(room.connected),
    disconnected: userNumbersFrom(room.disconnected),
    ringing: userNumbersFrom(room.ringing),
    creator: userNumberFrom(room.creator),
    incoming: true,
  };
}

function hear(eventName: string, payload: unknown): void {
  // An event name that isn't listed falls through without effect.
  switch (eventName) {
    case EGroupCallEvents.NEW_USER_ADDED_IN_CALL:
      // Both of these wait for other work, and this handler returns nothing to await, so they run
      // in the background under a label.
      inBackground("Adding somebody to a call", onNewUserAdded(payload));
      break;
    case EGroupCallEvents.REQUEST_TO_JOIN_CALL:
      inBackground("Announcing a call", requestToJoinCall(payload));
      break;
    // A running group call and a request from a peer lead to the same window with the same room.
    case EGroupCallEvents.GROUP_ACTIVE_CALL:
    case EGroupCallEvents.PEER_REQUEST:
      emitLocalEvent(EListners.groupCallListners, { showModal: true, room: roomFrom(payload) });
      break;
    case EGroupCallEvents.END_GROUP_CALL:
      emitLocalEvent(EListners.groupCallListners, { endCall: true });
      break;
    case EGroupCallEvents.PEER_CALL:
      // The payload is handed on untouched, so its listener has to check the fields itself.
      emitLocalEvent(EListners.peerCall, payload);
      break;
    case EGroupCallEvents.CONNECT_TO_EXISTING_CALL:
      // Passes on the first room as the server sent it, without the conversion that roomFrom
      // makes.
      emitLocalEvent(EListners.peerToMediaSoup, roomsIn(payload)[0]);
      break;
    case EGroupCallEvents.REJECT_CALL:
      emitLocalEvent(EListners.rejectedCall, payload);
      break;
  }
}

/** The result ends the listening. */
export const startGroupCalls = (): (() => void) => openGroupCallSocket(hear);

/** What a server for group calls says, as the app would hear it. Nothing starts this yet. */
import { EListners, type GroupCallRoom } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { openGroupCallSocket } from "@/transport/groupCallSocket";
import { EGroupCallEvents } from "@/wire/enums";
import { textFrom, userNumberFrom, userNumbersFrom } from "@/wire/fields";
import { listFrom, recordFrom } from "@/wire/json";
import { onNewUserAdded, requestToJoinCall } from "./script/participants";

/**
 * The flags come as booleans, numbers or text, so "1" counts as on, while 0, "true" or a missing
 * field counts as off.
 */
const isOne = (flag: unknown) => flag === true || flag === 1 || flag === "1";
const roomsIn = (payload: unknown) => listFrom(recordFrom(payload).data);

/**
 * Only the first room of the payload is read. Its `id` wins as the name, and `roomName` serves
 * when that gives empty text. What comes this way is marked `incoming`, unlike a room that this
 * phone places itself.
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

/**
 * An event without a case here is dropped silently.
 */
function hear(eventName: string, payload: unknown): void {
  switch (eventName) {
    case EGroupCallEvents.NEW_USER_ADDED_IN_CALL:
      // `hear` is synchronous and can't await, so the promise goes to `inBackground` under a
      // label.
      inBackground("Adding somebody to a call", onNewUserAdded(payload));
      break;
    case EGroupCallEvents.REQUEST_TO_JOIN_CALL:
      inBackground("Announcing a call", requestToJoinCall(payload));
      break;
    // Both events open the same modal, and the listener isn't told which of them came.
    case EGroupCallEvents.GROUP_ACTIVE_CALL:
    case EGroupCallEvents.PEER_REQUEST:
      emitLocalEvent(EListners.groupCallListners, { showModal: true, room: roomFrom(payload) });
      break;
    case EGroupCallEvents.END_GROUP_CALL:
      // This goes over the same channel as the rooms, so listeners have to tell the two apart by
      // `endCall` and `showModal`.
      emitLocalEvent(EListners.groupCallListners, { endCall: true });
      break;
    case EGroupCallEvents.PEER_CALL:
      emitLocalEvent(EListners.peerCall, payload);
      break;
    case EGroupCallEvents.CONNECT_TO_EXISTING_CALL:
      // The room goes on as it was sent, without `roomFrom`: a flag of "1" stays text here.
      emitLocalEvent(EListners.peerToMediaSoup, roomsIn(payload)[0]);
      break;
    case EGroupCallEvents.REJECT_CALL:
      emitLocalEvent(EListners.rejectedCall, payload);
      break;
  }
}

/** The result ends it. */
export const startGroupCalls = (): (() => void) => openGroupCallSocket(hear);

/** A call of several. The app starts none, but takes part in one that grows. */
import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { raiseIncomingCall } from "@/messaging/control/calls/routing";
import { getFreindFromServerAndUpdateToDB } from "@/messaging/friends/lookup";
import { socketService } from "@/transport";
import { ECallConfigEventAction, EScoketEvents } from "@/wire/enums";
import { isOn, recordFrom } from "@/wire/json";
import { formatNumber } from "@/wire/numbers";
import type { CallAddUserRequest } from "@/wire/socket/calls";
import type { CallParticipant } from "../currentCall";
import {
  isRunning,
  newParticipant,
  runningCall,
  updateCall,
  updateParticipant,
} from "../lifecycle";
import { callSignalEmitter } from "../signals";
import { othersIn, peersOf } from ".";

const ANSWERS_WITHIN_MS = 50_000;
/** How long the screen shows why somebody isn't there. */
const SHOWN_MS = 3000;

/** The last of the others stays: without anybody it would be no call. */
export function dropParticipant(key: number, userNumber: string): void {
  const call = runningCall();
  if (call?.key !== key) return;
  const [first, ...rest] = call.participants.filter(
    ({ person }) => person.userNumber !== userNumber,
  );
  if (!first) return;
  peersOf(key)?.remove(userNumber);
  updateCall(key, { participants: [first, ...rest] });
}

export function dropAfterShowing(userNumber: string, state: CallParticipant["state"]): void {
  const key = runningCall()?.key;
  if (key === undefined || !updateParticipant(key, userNumber, { state })) return;
  setTimeout(() => dropParticipant(key, userNumber), SHOWN_MS);
}

export async function onNewUserAdded(message: unknown): Promise<void> {
  const call = runningCall();
  const userNumber = String(recordFrom(message).user ?? "");
  if (!call || !userNumber || othersIn(call).includes(userNumber)) return;
  const person = await getFreindFromServerAndUpdateToDB(userNumber);
  const now = runningCall();
  if (now?.key !== call.key) return;
  updateCall(call.key, { participants: [...now.participants, newParticipant(person)] });
  await peersOf(call.key)?.connect(userNumber, !call.isOutgoing);
}

/** Invites somebody into the running call. */
export function addNewUser(userNumber: string): void {
  const call = runningCall();
  if (!call) return;
  const from = currentUserNumber();
  const request: CallAddUserRequest = {
    id: call.id,
    to: userNumber,
    from,
    isAudioCall: call.isAudio,
    caller: { name: formatNumber(from), profileImage: "" },
    otherUsers: [...othersIn(call), from],
    isNotificationEnabled: true,
    isGroup: true,
  };
  const event = EScoketEvents.REQUEST_TO_ADD_NEW_USER_IN_CALL;
  inBackground("Inviting into a call", socketService.askServer(event, request));

  setTimeout(() => {
    const now = runningCall();
    if (!now || !isRunning(call.key)) return;
    const invited = now.participants.find(({ person }) => person.userNumber === userNumber);
    if (invited?.stream) return;
    const action = ECallConfigEventAction.userNotAnsweringCall;
    for (const to of othersIn(now).filter((other) => other !== userNumber)) {
      callSignalEmitter.onConfigChange({ id: now.id, action, to, data: { userNumber } });
    }
    dropAfterShowing(userNumber, "notResponding");
  }, ANSWERS_WITHIN_MS);
}

/** An invitation reaches its phone as any other call does. */
export async function requestToJoinCall(message: unknown): Promise<void> {
  const call = recordFrom(recordFrom(message).data);
  const { userNumber, userName, imageUrl } = recordFrom(call.otherUser);
  const friendId = String(call.friendId ?? userNumber ?? "");
  if (!friendId) return;
  await raiseIncomingCall({
    otherUser: {
      userNumber: friendId,
      userName: String(userName ?? ""),
      imageUrl: String(imageUrl ?? ""),
    },
    friendId,
    isAudioCall: isOn(call.isAudioCall),
    isReceivingCall: true,
    id: String(call.id ?? ""),
  });
}

/** What the app says to the other phone and to the server about a call that it runs itself. */
import { currentUserNumber } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { getAccurateTime } from "@/core/time/clock";
import { ECallConfigEventAction, EPushSecret, EPushTypes, EScoketEvents } from "@/wire/enums";
import type {
  ActiveCallRecord,
  CallConfigEvent,
  CallPushData,
  CallRequest,
  CallSignal,
} from "@/wire/socket/calls";
import type { CallPerson } from "./currentCall";
import { callLine } from "./line";

/**
 * The random part makes each token its own, so two calls placed in the same millisecond still
 * differ.
 */
export const newCallToken = () => `${EPushSecret.CALL}_${crypto.randomUUID()}`;

const ownName = () => corvelService.get().userName ?? "";

export function activeCallRecord(
  person: CallPerson,
  isAudioCall: boolean,
  pushId: string,
): ActiveCallRecord {
  // Both ends of the record are plain user numbers. The receiver's number also stands in for a
  // missing or empty name below.
  const from = currentUserNumber();
  const receiver = person.userNumber;
  // The two numbers are sorted so that the pair reads the same whoever calls: "222" calling "111"
  // and "111" calling "222" both give ["111", "222"].
  return {
    from,
    isAudioCall,
    callerName: ownName(),
    callerProfileImage: corvelService.get().imageUrl ?? "",
    status: "pending",
    receiver,
    callContainIDs: [receiver, from].sort(),
    receiverName: person.userName || receiver,
    pushId,
  };
}

/** Nothing without a call to name. */
export function getCallPushData(
  person: CallPerson,
  { id, isAudioCall }: { id: string; isAudioCall: boolean },
): CallPushData | undefined {
  // An empty id gives no push data, and emitRequest then sends its request with pushData
  // undefined.
  if (!id) return undefined;
  const title = ownName();
  const caller = {
    name: title,
    profileImage: corvelService.get().imageUrl,
    imHisFriend: person.isInMyContacts,
    yarvoNumber: currentUserNumber(),
  };
  // The caller is JSON inside JSON, so a reader has to parse twice. The flag and the time travel
  // as strings: an audio call has isAudio "true", not true.
  return {
    title,
    message: "📞 is trying to call you.",
    deviceToken: person.deviceToken ?? "",
    pushData: JSON.stringify({
      isAudio: String(isAudioCall),
      dateAdded: String(getAccurateTime()),
      callId: id,
      caller: JSON.stringify(caller),
    }),
    badge: "0",
    userNumber: person.userNumber,
  };
}

type Control = Omit<CallConfigEvent, "from"> & { from?: string };

export const callSignalEmitter = {
  onConfigChange(event: Control): void {
    // The event is spread last, so a from that it brings replaces the own number. In emitCall the
    // order is reversed and the own number wins.
    callLine.tell(EScoketEvents.ONCONFIGCHANGE, { from: currentUserNumber(), ...event });
  },

  emitCall(signal: Omit<CallSignal, "from">): void {
    callLine.tell(EScoketEvents.CALL, { ...signal, from: currentUserNumber() });
  },

  // An ordinary end carries null as its data; the flag is sent only when the call went unanswered.
  emitEnd(id: string, to: string, isCallNotAnswered = false): void {
    callSignalEmitter.onConfigChange({
      id,
      action: ECallConfigEventAction.callFinished,
      to,
      data: isCallNotAnswered ? { isCallNotAnswered } : null,
    });
  },

  emitRequest(
    person: CallPerson,
    call: Pick<CallRequest, "id" | "isAudioCall" | "pushToken">,
  ): void {
    // The default covers a name that is undefined, and the later fallback one that is null.
    const { userName = "", imageUrl } = corvelService.get();
    const request: CallRequest = {
      ...call,
      to: person.userNumber,
      from: currentUserNumber(),
      caller: { name: userName ?? "", profileImage: imageUrl ?? "" },
      pushData: getCallPushData(person, call),
      pushType: call.isAudioCall ? EPushTypes.AudioCall : EPushTypes.VideoCall,
      isNotificationEnabled: true,
      tokenBasePush: true,
    };
    callLine.tell(EScoketEvents.REQUEST, request);
  },
};

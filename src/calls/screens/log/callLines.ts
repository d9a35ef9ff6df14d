/*
 * Turns a call record into what a row shows, seen from the current account, and searches calls by
 * that same view. Both the list and the search go through callLineOf(), so people find a call by
 * the name or number they see.
 */
import { currentUserNumber } from "@/core/account";
import { nameHolds } from "@/core/helpers/search";
import { type TextKey, translateText } from "@/core/texts";
import type { IconName } from "@/ui/kit/icons/Icon";
import { ECallType } from "@/wire/enums";
import type { CallLogRecord } from "@/wire/records/callLog";

export interface CallLine {
  number: string;
  name: string;
  text: string;
  icon: IconName;
  tone: "missed" | "incoming" | "outgoing";
}

const TEXTS: Record<CallLine["tone"], [audio: TextKey, video: TextKey]> = {
  missed: ["MISSED_AUDIO_CALL", "MISSED_VIDEO_CALL"],
  incoming: ["INCOMING_AUDIO_CALL", "INCOMING_VIDEO_CALL"],
  outgoing: ["OUTGOING_AUDIO_CALL", "OUTGOING_VIDEO_CALL"],
};

/**
 * For audio calls only: a video call has one icon whatever its tone, and just the text and tone
 * tell its kind.
 */
const ICONS: Record<CallLine["tone"], IconName> = {
  missed: "phone-missed",
  incoming: "phone-incoming",
  outgoing: "phone-outgoing",
};

/** What a row says of a call. One that nobody answered here is missed, never one that the account placed. */
export function callLineOf(call: CallLogRecord, me = currentUserNumber()): CallLine {
  // Decides whose details are shown: for a placed call the receiver's, otherwise the caller's.
  const isOutgoing = call.caller === me;
  const tone = isOutgoing ? "outgoing" : call.status === ECallType.MISSED ? "missed" : "incoming";
  const [audio, video] = TEXTS[tone];
  return {
    number: isOutgoing ? call.receiver : call.caller,
    name: isOutgoing ? call.receiverName : call.callerName,
    text: translateText(call.isAudioCall ? audio : video),
    icon: call.isAudioCall ? ICONS[tone] : "Video-01",
    tone,
  };
}

/** By a part of the name or of the number. */
export function findCalls(
  calls: readonly CallLogRecord[],
  typed: string,
): readonly CallLogRecord[] {
  // An empty search returns the same array, uncopied.
  if (!typed) return calls;
  return calls.filter((call) => {
    const { name, number } = callLineOf(call);
    return nameHolds(name, typed) || nameHolds(number, typed);
  });
}

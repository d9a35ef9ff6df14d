import { translateText } from "@/core/texts";
import { numberFrom, textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";

export interface CallLine {
  text: string;
  isAudio: boolean;
  /** The user missed it, as opposed to placing it in vain. */
  isMissed: boolean;
}

function missedLine(isAudio: boolean): CallLine {
  const text = translateText(isAudio ? "MISSED_AUDIO_CALL" : "MISSED_VIDEO_CALL");
  return { text, isAudio, isMissed: true };
}

function durationText(callDuration: unknown): string {
  const { hours, mins, secs } = recordFrom(callDuration);
  const parts = numberFrom(hours) > 0 ? [hours, mins, secs] : [mins, secs];
  const digits = (part: unknown) => String(Math.max(0, Math.trunc(numberFrom(part))));
  return parts.map((part) => digits(part).padStart(2, "0")).join(":");
}

/** Null for a banner without its call. */
export function callLineOf(content: string, me: string): CallLine | null {
  const { callType, missed, callDuration, logData } = recordFrom(content);
  const call = recordFrom(logData);
  if (Object.keys(call).length === 0) return null;

  const isAudio = textFrom(callType).includes("Audio");
  if (missed && textFrom(call.from) !== me) return missedLine(isAudio);
  const text = missed
    ? translateText(isAudio ? "OUTGOING_AUDIO_CALL" : "OUTGOING_VIDEO_CALL")
    : translateText("CALL_DURATION", durationText(callDuration));
  return { text, isAudio, isMissed: false };
}

/** The notice that older apps send. One that can't be read counts as audio: calling back opens no camera. */
export function missedCallLineOf(content: string): CallLine {
  return missedLine(content !== "Missed Video Call" && recordFrom(content).isAudioCall !== false);
}

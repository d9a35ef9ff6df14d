import { alertService } from "@/core/alerts";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { checkPermissions, explainRefusal, takePermissions } from "@/core/permissions";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import type { MicrophoneError } from "@/device/errors";
import { onInterruption } from "../../session/interruptions";

const LIMIT_SECONDS = 5 * 60;
const REPORT_MS = 75;

export interface Take {
  sound: Promise<Blob>;
  /** Whole seconds. */
  seconds: number;
}

export interface RecordingEvents {
  onSeconds(seconds: number): void;
  /** Call `stop` now: five minutes are full, or the microphone is lost or may not stay on. */
  onMustStop(): void;
  /** Nothing is recorded, and the person has been told why. */
  onFailure(): void;
}

function explain(reason: MicrophoneError["reason"]): void {
  if (reason === "refused") void explainRefusal("VOICE_MESSAGE_RECORD_PERMISSION");
  else alertService.show(translateText("MICROPHONE_UNAVAILABLE"));
}

/** Asks for the microphone if need be, and tells the person when it can't be had. */
export async function obtainMicrophone(): Promise<boolean> {
  if ((await checkPermissions(["microphone"])).microphone === "granted") return true;
  const { microphone } = await takePermissions(["microphone"]);
  if (microphone === "granted") return true;
  explain(microphone === "never_ask_again" ? "refused" : "unavailable");
  return false;
}

/** The result stops the recording, also while the microphone still opens: then there is no take. */
export function startRecording(events: RecordingEvents): () => Take | undefined {
  let isStopped = false;
  let finish: (() => Take) | undefined;
  emitLocalEvent(EListners.audio_message_listner, "");
  const stopListening = onInterruption(events.onMustStop);

  function stop(): Take | undefined {
    isStopped = true;
    stopListening();
    return finish?.();
  }

  device.recorder.start(events.onMustStop).then(
    (recording) => {
      if (isStopped) return void recording.stop();
      const seconds = () => Math.floor(recording.elapsedMs() / 1000);
      const reports = setInterval(() => {
        events.onSeconds(seconds());
        if (seconds() >= LIMIT_SECONDS) events.onMustStop();
      }, REPORT_MS);
      finish = () => {
        clearInterval(reports);
        return { sound: recording.stop(), seconds: seconds() };
      };
      device.vibration.smallVibrate("keyTap");
    },
    ({ reason }: MicrophoneError) => {
      if (isStopped) return;
      stop();
      events.onFailure();
      explain(reason);
    },
  );
  return stop;
}

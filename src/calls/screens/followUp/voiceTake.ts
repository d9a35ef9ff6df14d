import { alertFailure } from "@/api/tellFailure";
import { createRecordStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { deleteLocalFilesWithoutAddingGarbage } from "@/core/media/mediaFiles";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { newNotePath } from "@/ui/chat/media/voice/noteFiles";
import { obtainMicrophone, startRecording } from "@/ui/chat/media/voice/recording";

interface TakeState {
  phase: "idle" | "recording" | "storing" | "ready";
  seconds: number;
  /** Of the finished recording. */
  path: string | undefined;
}

const IDLE: TakeState = { phase: "idle", seconds: 0, path: undefined };

/** One recording at a time. Its file goes with it, unless it has been handed on. */
export function createVoiceTake() {
  const state = createRecordStore<TakeState>(IDLE);
  let stopRecording: ReturnType<typeof startRecording> | undefined;
  /** Of the current recording: what comes later belongs to nobody. */
  let turn = 0;

  const remove = (path: string) =>
    inBackground("Removing a recording", deleteLocalFilesWithoutAddingGarbage(path));

  function discard(): void {
    turn++;
    stopRecording?.();
    stopRecording = undefined;
    const { path } = state.get();
    state.set(IDLE);
    if (path) remove(path);
  }

  async function stop(): Promise<void> {
    const taken = stopRecording?.();
    stopRecording = undefined;
    if (!taken?.seconds) return discard();
    const own = turn;
    const path = newNotePath();
    state.set({ phase: "storing", seconds: taken.seconds });
    try {
      await device.files.write(path, await taken.sound);
    } catch (error) {
      alertFailure("Storing a recording", error, translateText("CALL_VOICE_NOT_STORED"));
      if (own === turn) discard();
      return;
    }
    if (own === turn) state.set({ phase: "ready", path });
    else remove(path);
  }

  async function record(): Promise<void> {
    if (state.get().phase !== "idle") return;
    const own = ++turn;
    state.set({ phase: "recording" });
    const isAllowed = await obtainMicrophone();
    if (own !== turn) return;
    if (!isAllowed) return discard();
    stopRecording = startRecording({
      onSeconds: (seconds) => state.set({ seconds }),
      onMustStop: () => inBackground("Stopping a recording", stop()),
      onFailure: discard,
    });
  }

  /** The file is the caller's from now on. */
  function handOver(): { path: string; seconds: number } | undefined {
    const { path, seconds } = state.get();
    if (!path) return undefined;
    state.set(IDLE);
    return { path, seconds };
  }

  const { get, subscribe } = state;
  return { get, subscribe, record, stop, discard, handOver };
}

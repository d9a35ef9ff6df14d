import { currentUserNumber } from "@/core/account";
import { createRecordStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { createNoteFiles, newNotePath, noteOf } from "@/ui/chat/media/voice/noteFiles";
import { obtainMicrophone, startRecording, type Take } from "@/ui/chat/media/voice/recording";
import type { Recorded } from "@/ui/chat/share/voice";
import { createChatID } from "@/wire/chatId";

interface TakeState {
  phase: "idle" | "recording" | "storing" | "ready";
  seconds: number;
  /** Of the finished recording. */
  path: string | undefined;
}

export type VoiceTake = ReturnType<typeof createVoiceTake>;

const IDLE: TakeState = { phase: "idle", seconds: 0, path: undefined };

/** One recording at a time, for one person, in whose chat it is the draft until it is sent or deleted. */
export function createVoiceTake(userNumber: string) {
  const account = currentUserNumber();
  const draft = createNoteFiles(createChatID(userNumber, account), account);
  const state = createRecordStore<TakeState>(IDLE);
  let stopRecording: ReturnType<typeof startRecording> | undefined;
  /** Counts the recordings: a result of an earlier one belongs to nobody. */
  let turn = 0;
  let storing = Promise.resolve();

  function discard(): void {
    turn++;
    stopRecording?.();
    stopRecording = undefined;
    const { phase } = state.get();
    state.set(IDLE);
    const isKept = phase === "storing" || phase === "ready";
    if (isKept) inBackground("Removing a recording", draft.keep(undefined));
  }

  async function store(taken: Take | undefined): Promise<void> {
    if (!taken?.seconds) return discard();
    const own = turn;
    const note = noteOf(newNotePath(), taken.seconds);
    state.set({ phase: "storing", seconds: taken.seconds });
    const isKept = await draft.keepRecording(note, taken.sound);
    if (own === turn) state.set(isKept ? { phase: "ready", path: note.path } : IDLE);
  }

  function stop(): Promise<void> {
    if (state.get().phase !== "recording") return storing;
    const taken = stopRecording?.();
    stopRecording = undefined;
    storing = store(taken);
    return storing;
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

  /**
   * What was said waits in the person's chat, unless `send` has stored it as a message. Nobody has asked for that when
   * another call or the back key takes the screen away.
   */
  async function leave(send?: (recorded: Recorded) => Promise<boolean>): Promise<void> {
    await stop();
    const { path, seconds } = state.get();
    if (!path) return;
    state.set(IDLE);
    const isSent =
      draft.isLasting() && (await send?.({ path, seconds, onStoring: draft.noteMessage }));
    if (isSent || !draft.isLasting()) await draft.keep(undefined);
  }

  const { get, subscribe } = state;
  return { get, subscribe, record, stop, discard, leave };
}

import { alertFailure } from "@/api/tellFailure";
import { currentUserNumber } from "@/core/account";
import { createRecordStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { deleteLocalFilesWithoutAddingGarbage } from "@/core/media/mediaFiles";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device } from "@/device";
import { createNoteFiles, newNotePath, noteOf } from "@/ui/chat/media/voice/noteFiles";
import { obtainMicrophone, startRecording, type Take } from "@/ui/chat/media/voice/recording";
import type { Recorded } from "@/ui/chat/share/voice";
import { createChatID } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";

interface TakeState {
  phase: "idle" | "recording" | "storing" | "ready";
  seconds: number;
  /** Of the finished recording. */
  path: string | undefined;
}

export type VoiceTake = ReturnType<typeof createVoiceTake>;

const IDLE: TakeState = { phase: "idle", seconds: 0, path: undefined };

/** One recording at a time, for one person. Its file goes with it, unless it is left. */
export function createVoiceTake(userNumber: string) {
  const account = currentUserNumber();
  const draft = createNoteFiles(createChatID(userNumber, account), account);
  const state = createRecordStore<TakeState>(IDLE);
  let stopRecording: ReturnType<typeof startRecording> | undefined;
  /** Counts the recordings: a result of an earlier one belongs to nobody. */
  let turn = 0;
  let storing = Promise.resolve();

  function remove(path: string): void {
    const removed = deleteLocalFilesWithoutAddingGarbage(path);
    const forgotten = removed.then(() => dbService.removeMediaUpdate(path));
    inBackground("Removing a recording", forgotten);
  }

  function discard(): void {
    turn++;
    stopRecording?.();
    stopRecording = undefined;
    const { path } = state.get();
    state.set(IDLE);
    if (path) remove(path);
  }

  async function store(taken: Take | undefined): Promise<void> {
    if (!taken?.seconds) return discard();
    const own = turn;
    const path = newNotePath();
    state.set({ phase: "storing", seconds: taken.seconds });
    try {
      // If the app is killed before the recording is sent, the next start removes the file. A
      // message takes the file over.
      await dbService.addMediaUpdates({ created: path, type: EMsgTypes.file, content: path });
      await device.files.write(path, await taken.sound);
    } catch (error) {
      alertFailure("Storing a recording", error, translateText("CALL_VOICE_NOT_STORED"));
      if (own === turn) discard();
      return;
    }
    if (own === turn) state.set({ phase: "ready", path });
    else remove(path);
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
   * What was said waits in the person's chat, as its draft, unless `send` has stored it as a message.
   * Nobody has asked for that when another call or the back key takes the screen away.
   */
  async function leave(send?: (recorded: Recorded) => Promise<boolean>): Promise<void> {
    await stop();
    const { path, seconds } = state.get();
    if (!path) return;
    state.set(IDLE);
    if (draft.isLasting() && (await send?.({ path, seconds }))) return;
    if (!draft.isLasting()) return remove(path);
    // An older draft gives way, with its files.
    await draft.read();
    await draft.keep(noteOf(path, seconds));
    await dbService.removeMediaUpdate(path);
  }

  const { get, subscribe } = state;
  return { get, subscribe, record, stop, discard, leave };
}

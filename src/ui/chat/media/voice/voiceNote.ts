import { alertFailure } from "@/api/tellFailure";
import { onChatChange } from "@/core/chats/chatChanges";
import type { VoiceDraft } from "@/core/chats/drafts";
import { createRecordStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { allOf } from "@/core/events";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device } from "@/device";
import { NO_VOICE_FILTER, VoiceFiltersTypes } from "@/device/voices/names";
import { EMsgTypes } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { sendFile } from "../../session/sending";
import type { ChatSession } from "../../session/types";
import { createNoteFiles, newNotePath, noteOf } from "./noteFiles";
import { startRecording } from "./recording";

export interface VoiceNoteState {
  phase: "recording" | "reading" | "filtering" | "ready" | "sending";
  /** Of the running recording. */
  seconds: number;
  /** Once its file is there. */
  note: VoiceDraft | undefined;
  /** The name of the filter that it gets, or has got. */
  voice: string;
}

export type VoiceNote = ReturnType<typeof openVoiceNote>;

/** One note, from its recording or its draft until it is sent, discarded or left as a draft. */
export function openVoiceNote(session: ChatSession, from: "microphone" | "draft") {
  const { chatId, me } = session.get();
  const files = createNoteFiles(chatId, me);
  const state = createRecordStore<VoiceNoteState>({
    phase: "reading",
    seconds: 0,
    note: undefined,
    voice: NO_VOICE_FILTER,
  });
  let stopRecording: ReturnType<typeof startRecording> | undefined;
  let filtering: AbortController | undefined;
  let isOpen = true;
  const stopWatching = allOf(
    session.subscribe(_cancelVoiceRecordingIfActive),
    onChatChange(chatId, () => files.isReplaced() && restoreVoiceDraft(), { parts: ["preview"] }),
  );

  /** Whichever side a screenshot has locked out: the chat is covered on both. */
  function _cancelVoiceRecordingIfActive(): void {
    const isLocked = Object.values(session.get().chat.chatLockedFor).includes(true);
    if (from === "microphone" && isLocked) void discard();
  }

  function take() {
    const taken = stopRecording?.();
    stopRecording = undefined;
    return taken;
  }

  function release(): void {
    isOpen = false;
    filtering?.abort();
    stopWatching();
    globalState.isRecordingVoice = false;
  }

  function close(): void {
    take();
    if (!isOpen) return;
    release();
    session.set({ voiceBar: null });
  }

  function discard(): Promise<void> {
    if (state.get().note) device.vibration.smallVibrate("doubleKeyTap");
    close();
    return files.keep(undefined);
  }

  /**
   * Less than a second is no note. A note gets the chat's voice, whatever has stopped the
   * recording.
   */
  async function pauseRecording(): Promise<void> {
    if (!stopRecording) return;
    const taken = take();
    if (!taken?.seconds) return close();
    state.set({ phase: "reading", seconds: taken.seconds });
    const note = noteOf(newNotePath(), taken.seconds);
    if (!(await files.keepRecording(note, taken.sound))) return close();
    const name = await dbService.getVoiceFilterName(chatId);
    state.set({ note });
    await setFilter(name);
  }

  /** Known before anybody speaks: the last note's voice goes on for this one. */
  async function nameVoice(): Promise<void> {
    const voice = await dbService.getVoiceFilterName(chatId);
    if (state.get().phase === "recording") state.set({ voice });
  }

  async function changed({ originalPath }: VoiceDraft, name: string, signal: AbortSignal) {
    const kind = Object.values(VoiceFiltersTypes).find((known) => known === name);
    if (!kind) throw new ExpectedError("The chat's voice filter is unknown.");
    const { file, seconds } = await device.audio.voiceFilter(originalPath, kind, signal);
    return { file, note: noteOf(originalPath, Math.max(1, Math.floor(seconds)), newNotePath()) };
  }

  async function unchanged({ originalPath }: VoiceDraft) {
    const seconds = state.get().seconds || (await device.sound.getDuration(originalPath));
    return { file: undefined, note: noteOf(originalPath, Math.max(1, Math.floor(seconds))) };
  }

  /**
   * The filter always begins with the recording itself. A later choice ends the run of an earlier
   * one.
   */
  async function setFilter(name: string): Promise<void> {
    const { note: former, phase, voice: formerVoice } = state.get();
    if (!former || !isOpen || phase === "sending") return;
    filtering?.abort();
    filtering = new AbortController();
    const { signal } = filtering;
    const isPlain = name === NO_VOICE_FILTER;
    state.set({ phase: isPlain ? "reading" : "filtering", voice: name });
    try {
      const { file, note } = await (isPlain ? unchanged(former) : changed(former, name, signal));
      if (signal.aborted || files.isReplaced()) return;
      await files.keep(note, file);
      state.set({ note });
    } catch (error) {
      if (signal.aborted) return;
      state.set({ voice: former.isAlteredVoice ? formerVoice : NO_VOICE_FILTER });
      alertFailure("Changing a voice", error, translateText("VOICE_FILTER_FAILED"));
    }
    if (!signal.aborted) state.set({ phase: "ready" });
  }

  /** The message gets a copy, and the draft goes only once that is stored. */
  async function sendVoiceMessage(): Promise<void> {
    const { note, phase } = state.get();
    if (!note || phase !== "ready") return;
    state.set({ phase: "sending" });
    const isStored = await sendFile(session, {
      type: EMsgTypes.voice,
      paths: [note.path],
      isShared: true,
      imageMetaData: { voiceDuration: note.recordTimer },
      metaData: { isVoiceAltered: note.isAlteredVoice },
      onStoring: files.noteMessage,
    });
    if (!isStored) return state.set({ phase: "ready" });
    close();
    await files.keep(undefined);
  }

  async function restoreVoiceDraft(): Promise<void> {
    const note = await files.read();
    if (!note) return close();
    const name = await dbService.getVoiceFilterName(chatId);
    state.set({ note, phase: "ready", voice: note.isAlteredVoice ? name : NO_VOICE_FILTER });
    // The note was left, or the app was closed, before it could get the chat's voice.
    if (!note.isAlteredVoice && name !== NO_VOICE_FILTER) await setFilter(name);
  }

  /** The bar goes, and what was recorded stays as the chat's draft. */
  async function saveVoiceDraft(): Promise<void> {
    if (!isOpen) return;
    if (!files.isLasting()) return discard();
    release();
    await pauseRecording();
  }

  if (from === "draft") inBackground("Reading a voice draft", restoreVoiceDraft());
  else {
    globalState.isRecordingVoice = true;
    state.set({ phase: "recording" });
    inBackground("Reading the chat's voice", nameVoice());
    stopRecording = startRecording({
      onSeconds: (seconds) => state.set({ seconds }),
      onMustStop: () => inBackground("Stopping a recording", pauseRecording()),
      onFailure: close,
    });
  }

  const { get, subscribe } = state;
  return {
    get,
    subscribe,
    pauseRecording,
    setFilter,
    sendVoiceMessage,
    discard,
    saveVoiceDraft,
  };
}

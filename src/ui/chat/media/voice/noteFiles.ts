import { alertFailure } from "@/api/tellFailure";
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { until } from "@/core/async/until";
import type { VoiceDraft } from "@/core/chats/drafts";
import { logFailure, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { uuidv4 } from "@/core/helpers/random";
import { deleteLocalFilesWithoutAddingGarbage } from "@/core/media/mediaFiles";
import { resolveMediaPath } from "@/core/media/mediaPaths";
import { prefs } from "@/core/prefs";
import { callState, isLineTaken } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device } from "@/device";
import { isOnPhone } from "@/messaging/files/localFiles";
import { textFrom } from "@/wire/fields";
import { createKeyedQueue } from "@/wire/keyedQueue";
import { recordTimerOf } from "../../message/voiceTimes";

/** A bar that has just closed may still be writing the draft that the next one reads. */
const inTurn = createKeyedQueue();

export const newNotePath = () => `${globalState.directoryUrl}/${uuidv4()}.m4a`;

export function noteOf(originalPath: string, seconds: number, path = originalPath): VoiceDraft {
  return {
    path,
    originalPath,
    recordTimer: recordTimerOf(seconds),
    durationInSeconds: seconds,
    isAlteredVoice: path !== originalPath,
  };
}

async function found(path: unknown): Promise<string | undefined> {
  const resolved = resolveMediaPath(path);
  return (await isOnPhone(resolved)) ? resolved : undefined;
}

const LONGEST_CALL_MS = 24 * 60 * 60_000;

/** A lock that closes the question has given nothing up. Over a call that rings, nobody could answer that. */
async function wantsToTryAgain(): Promise<boolean> {
  await until(callState, () => !isLineTaken(), LONGEST_CALL_MS);
  return new Promise((resolve) => {
    alertService.alert({
      title: "Yarvo",
      message: translateText("VOICE_NOTE_NOT_STORED"),
      buttons: [
        { text: translateText("DISCARD"), style: "destructive", onPress: () => resolve(false) },
        { text: translateText("TRY_AGAIN") },
      ],
      onClose: () => resolve(true),
    });
  });
}

/**
 * The files of a chat's unsent note. The voice draft names a file before it is written, so a killed
 * app loses no stopped recording, and whatever erases the chat finds the files.
 */
export function createNoteFiles(chatId: string, account: string) {
  const draft = prefs.voiceDraft.of(chatId, account);
  const isDecoy = isConcealing();
  /** A decoy session and a signed-out account keep no draft, and must not touch the real one. */
  const isLasting = () => !isDecoy && account === currentUserNumber();
  let held: VoiceDraft | undefined;
  /** What was last asked for, whether or not it could be written. */
  let wanted: VoiceDraft | undefined;

  function name(note: VoiceDraft | undefined): void {
    held = note;
    if (!isLasting()) return;
    if (note) draft.set({ ...note });
    else draft.remove();
    dbService.noteChatChange({ account, chatId, part: "preview" });
  }

  async function removeUnless(kept: VoiceDraft | undefined, old: VoiceDraft | undefined) {
    // The draft of an account that was signed out waits for its return.
    const waiting = isLasting() ? undefined : draft.get();
    const spared = [kept, waiting].flatMap((note) => [note?.path, note?.originalPath]);
    for (const path of new Set(old && [old.path, old.originalPath])) {
      if (!spared.includes(path)) await deleteLocalFilesWithoutAddingGarbage(path);
    }
  }

  /** The bar of a chat and the follow-up of a call over it have the same draft, and either may change it. */
  function current(): VoiceDraft | undefined {
    if (!isLasting()) return held;
    const { path, originalPath, durationInSeconds } = draft.get();
    const file = resolveMediaPath(path);
    if (!file) return undefined;
    return noteOf(resolveMediaPath(originalPath) || file, Number(durationInSeconds) || 0, file);
  }

  /** `sound` is written to the note's path. If that fails, the former note stays. */
  function keep(note: VoiceDraft | undefined, sound?: Blob | Promise<Blob>): Promise<void> {
    const former = current();
    wanted = note;
    name(note);
    return inTurn(chatId, async () => {
      try {
        if (note && sound) await device.files.write(note.path, await sound);
      } catch (error) {
        if (held === note) name(former);
        await removeUnless(former, note);
        throw error;
      }
      await removeUnless(note, former);
    });
  }

  /**
   * Keeps what was just recorded, which exists nowhere else: on a full phone the person can make room and try again.
   * False once it is given up.
   */
  async function keepRecording(note: VoiceDraft, sound: Promise<Blob>): Promise<boolean> {
    for (;;) {
      try {
        await keep(note, sound);
        return true;
      } catch (error) {
        if (!isLasting() || isConcealing()) {
          alertFailure("Storing a recording", error, translateText("VOICE_NOTE_NOT_STORED"));
          return false;
        }
        logFailure("Storing a recording", error);
        const isGivenUp = wanted !== note || !(await wantsToTryAgain());
        // A decoy PIN closes the question too, and nothing tells of the recording there.
        if (isGivenUp || wanted !== note || !isLasting() || isConcealing()) return false;
      }
    }
  }

  /** Call it right before a message has the note. If the app is closed before the draft has gone, it goes at the next reading. */
  function noteMessage(created: string): void {
    if (!isLasting()) return;
    void tolerate("Noting a note's message", draft.save({ ...draft.get(), message: created }));
  }

  async function isInMessage(created: string): Promise<boolean> {
    const key = { conversationId: chatId, user: account, created, time: created };
    return created !== "" && dbService.isMessageKnown(key, account);
  }

  /** A draft whose files are gone is removed, as is one that a message has. */
  function read(): Promise<VoiceDraft | undefined> {
    return inTurn(chatId, async () => {
      if (!isLasting()) return undefined;
      const stored = draft.get();
      if (await isInMessage(textFrom(stored.message))) {
        const sent = current();
        name(undefined);
        await removeUnless(undefined, sent);
        return undefined;
      }
      const original = await found(stored.originalPath);
      const path = (await found(stored.path)) ?? original;
      const seconds = Number(stored.durationInSeconds) || 0;
      const note = path ? noteOf(original ?? path, seconds, path) : undefined;
      // Only a change is written, since the draft says when it was last changed.
      if (path && path === stored.path) held = note;
      else name(note);
      return held;
    });
  }

  /** The follow-up of a call has sent or deleted the note that is held, or the chat was erased. */
  const isReplaced = () => held !== undefined && isLasting() && draft.get().path !== held.path;

  return { keep, keepRecording, noteMessage, read, isLasting, isReplaced };
}

/*
 * Plays one voice note and keeps its state in a store that a component can read. A press opens a
 * track when none is held, and callbacks from the track and from outside events move the state on.
 * Pausing keeps the track, releasing keeps only the position, and ending also goes back to the
 * start. Players agree through one local event, so that a start ends those of other files.
 */
import { alertService, showMessage } from "@/core/alerts";
import { EListners } from "@/core/channels";
import { createRecordStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { allOf, emitLocalEvent, subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { device, type Track } from "@/device";
import { onInterruption } from "../../session/interruptions";

const DOUBLE_TAP_MS = 300;

/** Otherwise the note would go on from the loudspeaker, for all to hear. */
function onHeadsetGone(listener: () => void): () => void {
  let known = device.sound.getConnectedAudioDevice();
  async function compare(): Promise<void> {
    const before = known;
    // Replaced before anything is awaited, so of two quick changes the second compares with the
    // first, not with the state before both.
    known = device.sound.getConnectedAudioDevice();
    if ((await before) !== "None" && (await known) === "None") listener();
  }
  return device.sound.onAudioDeviceChanged(() => inBackground("Finding the headset", compare()));
}

/** One voice note's player. It holds a track from a start until something else takes over. */
export function createPlayback(url: string | undefined) {
  const state = createRecordStore({ isPlaying: false, position: 0, duration: 0 });
  let held: { track: Track; stopListening(): void } | undefined;
  let lastPress = Number.NEGATIVE_INFINITY;

  function setPlaying(isPlaying: boolean): void {
    // A player that wasn't playing leaves the shared flags alone, since another may have set them.
    if (state.get().isPlaying === isPlaying) return;
    globalState.isPlayingVoice = isPlaying;
    globalState.isVoicePlaying = isPlaying;
    state.set({ isPlaying });
  }

  function pause(): void {
    held?.track.pause();
    setPlaying(false);
  }

  /** A headset's button plays on what is only paused, even from behind a lock. */
  function release(): void {
    held?.stopListening();
    held?.track.release();
    held = undefined;
    setPlaying(false);
  }

  function end(): void {
    release();
    state.set({ position: 0 });
  }

  function hold(source: string): NonNullable<typeof held> {
    const track = device.audio.open(source, {
      onPosition: (position, duration) =>
        state.set({ position, ...(duration > 0 && { duration }) }),
      onPause: () => setPlaying(false),
      onEnd: end,
      onFailure() {
        end();
        showMessage(translateText("VOICE_NOTE_UNPLAYABLE"), "error");
      },
    });
    // The stored position may come from a release, or from a seek before the first start.
    if (state.get().position > 0) track.seek(state.get().position);
    const stopListening = allOf(
      onInterruption(release),
      onHeadsetGone(pause),
      subscribeTo(EListners.audio_message_listner, (starting) => {
        // An event without a source stops the sound but keeps the place. A player's own start is
        // passed over, as it hears that too when it resumes.
        if (!starting) release();
        else if (starting !== source) end();
      }),
    );
    return { track, stopListening };
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    /** Plays or pauses. True when it now plays. A preview is the waiting recording itself. */
    press({ isPreview = false } = {}): boolean {
      // Time counts from the last accepted press: presses at 0, 200 and 350 ms play, do nothing,
      // and pause.
      if (!url || performance.now() - lastPress < DOUBLE_TAP_MS) return false;
      lastPress = performance.now();
      if (isInCall()) alertService.show(translateText("CANT_PLAY_A_VOICE_DURING_CALL"));
      else if (state.get().isPlaying) pause();
      else if (globalState.isRecordingVoice && !isPreview) {
        showMessage(translateText("CANT_PLAY_A_VOICE_DURING_RECORDING"), "error");
      } else {
        // Sent before the flags are set: another player that ends on it sets them to false, and
        // would otherwise undo this start.
        emitLocalEvent(EListners.audio_message_listner, url);
        held ??= hold(url);
        setPlaying(true);
        held.track.play();
        return true;
      }
      return false;
    },
    seek(position: number): void {
      state.set({ position });
      held?.track.seek(position);
    },
    end,
  };
}

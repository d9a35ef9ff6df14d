/*
 * Draws the bar in which a voice note is recorded, heard again, altered, and then sent or
 * discarded. One `VoiceNote` store is opened for a session and source and handed down; the parts
 * read phase, note and voice from it and call its methods, so none keeps a recording state of its
 * own. The main button first stops the recording and then sends, and closing the bar asks the note
 * to save a draft.
 */
import { useLayoutEffect, useState } from "react";
import { checkFeatureAccess } from "@/core/corvel/featureAccess";
import { useStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { askModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { NO_VOICE_FILTER } from "@/device/voices/names";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { isSecondTap, notePress } from "@/ui/kit/gestures/doubleTap";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { useChat, useChatSession } from "../../session/context";
import composer from "../../text/composer.module.css";
import styles from "./bar.module.css";
import { VoiceRecorderWaveComponent } from "./VoiceRecorderWaveComponent";
import { openVoiceNote, type VoiceNote } from "./voiceNote";

/**
 * The button is lit by the note, not by the chat's choice: a note that is lit never has the own
 * voice.
 */
function FilterToggleButton({ voiceNote }: { voiceNote: VoiceNote }) {
  const chatId = useChat((state) => state.chatId);
  const { note, phase } = useStore(voiceNote);

  // The modal answers through `callBack`. It gives an empty name when it is closed without a
  // choice, and the note then keeps its voice.
  async function choose(): Promise<void> {
    const name = await askModal("VoiceFilterModal", "callBack", { chatId });
    if (name) await voiceNote.setFilter(name);
  }

  return (
    <IconButton
      name="VoiceAlteration"
      label={translateText("VOICE_ALTERING_FILTER")}
      aria-pressed={note?.isAlteredVoice ?? false}
      className={classNames(composer.quick, styles.filter)}
      data-testid="inputBar_AnimatedView_1"
      disabled={!note || phase === "sending"}
      onClick={() => inBackground("Choosing a voice", choose())}
    />
  );
}

/** A voice that was chosen for an earlier note stays on, so its name has to be shown. */
function VoiceName({ voiceNote }: { voiceNote: VoiceNote }) {
  const voice = useStore(voiceNote, (state) => state.voice);
  // If the chosen name isn't in the list, the line below says only that the voice is altered.
  const filter = globalState.voiceFilters.find(({ name }) => name === voice);
  return (
    <p role="status" className={classNames(voice !== NO_VOICE_FILTER && composer.note)}>
      {voice !== NO_VOICE_FILTER &&
        translateText(
          "VOICE_FILTER_IS",
          filter?.displayName ?? translateText("ALTERED_VOICE_NOTE"),
        )}
    </p>
  );
}

/**
 * What shows hangs on the phase: while recording, the time and a stop button; afterwards the
 * preview, the filter button if the feature is granted, and send. In the filtering phase the
 * player gets no path, so nothing can be started then. Discarding is possible while recording, and
 * later only with a note that isn't being sent.
 */
function Bar({ voiceNote }: { voiceNote: VoiceNote }) {
  const { phase, seconds, note } = useStore(voiceNote);
  const isRecording = phase === "recording";
  const stopOrSend = () =>
    isRecording ? voiceNote.pauseRecording() : voiceNote.sendVoiceMessage();

  return (
    <div className={classNames(composer.row, styles.bar)} data-testid="voiceBar">
      <IconButton
        name="Cross-01"
        label={translateText("DISCARD_VOICE_NOTE")}
        variant="accent"
        disabled={!isRecording && (!note || phase === "sending")}
        onClick={(event) => {
          notePress(event);
          inBackground("Discarding a voice note", voiceNote.discard());
        }}
      />
      <div className={styles.pill}>
        <VoiceRecorderWaveComponent
          seconds={note?.durationInSeconds ?? seconds}
          shouldShowPlayer={!isRecording}
          path={phase === "filtering" ? undefined : note?.path}
        />
        {phase === "filtering" && <ActivityIndicator />}
      </div>
      {!isRecording && checkFeatureAccess("voiceChanger") && (
        <FilterToggleButton voiceNote={voiceNote} />
      )}
      {/* One button stops and then sends, so that the keyboard's focus stays on it. */}
      <IconButton
        autoFocus={isRecording}
        name={isRecording ? "StopCNA" : "Send-01"}
        label={translateText(isRecording ? "STOP_RECORDING" : "SEND")}
        aria-disabled={!isRecording && phase !== "ready"}
        className={classNames(composer.quick, isRecording ? styles.stop : composer.filled)}
        onClick={(event) => {
          // Stop turns into send under the finger, so without this the second tap of a double tap
          // would send the note unheard.
          if (isSecondTap(event)) return;
          notePress(event);
          inBackground("Finishing a voice note", stopOrSend());
        }}
      />
    </div>
  );
}

/** Stands in the text row's place. However this bar goes, the microphone goes off with it. */
export function VoiceChangerComponent({ from }: { from: "microphone" | "draft" }) {
  const session = useChatSession();
  const [voiceNote, setVoiceNote] = useState<VoiceNote>();
  // A layout effect sets the note before the browser paints, so the empty first render is never
  // seen. The cleanup holds on to the note it opened: a new session or source saves the old note
  // and opens another.
  useLayoutEffect(() => {
    const opened = openVoiceNote(session, from);
    setVoiceNote(opened);
    return () => inBackground("Keeping a voice draft", opened.saveVoiceDraft());
  }, [session, from]);
  if (!voiceNote) return null;
  return (
    <>
      <VoiceName voiceNote={voiceNote} />
      <Bar voiceNote={voiceNote} />
    </>
  );
}

/*
 * Records a video note, plays it back and hands it over once the person presses send.
 * VideoMessageRecorder holds the studio and the clip, and whether there is a clip decides what
 * Stage shows: the live picture with the record button, or the player with delete and send. A
 * finished clip puts the camera to rest, and deleting the clip wakes it for another try.
 */
import { type MouseEvent, useState } from "react";
import { useStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { processing, reading } from "@/services/pickers/choose";
import type { Video } from "@/services/pickers/videos";
import { minutesAndSeconds } from "@/services/texts/formats";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { isSecondTap, notePress, SLOW_DOUBLE_TAP_MS } from "@/ui/kit/gestures/doubleTap";
import { Logo } from "@/ui/kit/marks/Brand";
import { useFilled } from "@/ui/shell/navigation/useUnsaved";
import { formatNumber } from "@/wire/numbers";
import { savedNameOrAlias } from "../session/peer";
import { ClipPlayer } from "./ClipPlayer";
import styles from "./camera.module.css";
import { Finder, FlashButton, FlipButton } from "./Finder";
import { NOTE_SIDE, noteFrom } from "./note";
import type { NoteRecipient, VideoNote } from "./open";
import { LONGEST_SECONDS, type Studio } from "./studio";
import { useFlash, useStudio } from "./useStudio";

interface RecorderProps {
  otherUser: NoteRecipient | undefined;
  /** Once for each note that is sent, also when the recorder has gone meanwhile. */
  callback(note: VideoNote): Promise<void>;
  onClose(): void;
}

function Recipient({ user }: { user: NoteRecipient }) {
  // The key alone marks a group, whatever its value, so the record of a single person must not
  // carry it.
  const isGroup = "isGroup" in user;
  return (
    <>
      <strong className="one-line">{isGroup ? user.userAlias : savedNameOrAlias(user)}</strong>
      {!isGroup && (
        <span className="quon">{translateText("QUON_LINE", formatNumber(user.userNumber))}</span>
      )}
    </>
  );
}

function RecordButton({ studio }: { studio: Studio }) {
  // Not ready while there is no camera, nor while a recording is being brought to its end.
  const isReady = useStore(studio, ({ camera, phase }) => Boolean(camera) && phase !== "stopping");
  const isRecording = useStore(studio, ({ phase }) => phase === "recording");

  /** A double tap would record nothing. */
  function toggle(event: MouseEvent): void {
    if (isSecondTap(event, SLOW_DOUBLE_TAP_MS)) return;
    // Noted only if it counts, so a tap that was dropped doesn't turn the next one into a second
    // tap as well.
    notePress(event);
    if (isRecording) inBackground("Finishing a video note", studio.finish());
    else studio.record();
  }

  return (
    <button
      type="button"
      aria-label={translateText(isRecording ? "STOP_RECORDING" : "RECORD_VIDEO")}
      aria-disabled={!isReady}
      className={styles.record}
      data-recording={isRecording || undefined}
      onClick={toggle}
    >
      {isRecording && (
        <svg viewBox="0 0 84 84" aria-hidden data-progress>
          <circle cx="42" cy="42" r="38" />
          <circle
            cx="42"
            cy="42"
            r="38"
            pathLength="1"
            style={{ "--longest": `${LONGEST_SECONDS}s` }}
          />
        </svg>
      )}
      <i />
    </button>
  );
}

interface StageProps extends RecorderProps {
  studio: Studio;
  clip: Video | undefined;
  onDelete(): void;
}

function Stage({ studio, clip, otherUser, callback, onClose, onDelete }: StageProps) {
  const phase = useStore(studio, (state) => state.phase);
  const isRecording = phase === "recording";
  const seconds = useStore(studio, (state) => state.seconds);
  // An unsent clip counts as something to lose, and so does any phase but "ready", such as a
  // recording that is running.
  const leave = useFilled("VideoMessageCameraModal", {
    isChanged: clip !== undefined || phase !== "ready",
    leave: onClose,
  });
  // True at all times, since this screen takes only videos; ChatCamera passes true only during a
  // recording.
  const flash = useFlash(studio, true);

  // Takes the clip as an argument, so the note is made from the one that was on show when send was
  // pressed.
  async function handleSend(recorded: Video): Promise<void> {
    // The clip is first made into a note, with a signal to break that off, and without a note
    // nothing is handed over. Only then does the callback run, and its promise goes to
    // `processing`, which can follow the sending to its end.
    const note = await reading("video", (signal) => noteFrom(recorded, signal));
    if (note) await processing("video", () => callback(note));
  }

  return (
    <Screen background="start" data-theme="dark" className={styles.recorder}>
      <header className={styles.top}>
        <IconButton name="Cross-01" label={translateText("CLOSE")} onClick={leave} />
        <Logo size={36} />
        <div>{!clip && !isRecording && <FlashButton flash={flash} />}</div>
      </header>
      <div className={styles.recipient}>
        {translateText("RECORD_VIDEO_MESSAGE_TO_SEND_TO")}
        {otherUser && <Recipient user={otherUser} />}
      </div>
      <div className={styles.stage}>
        <div className={styles.badge}>
          {isRecording && (
            <time role="timer" className={styles.timer}>
              {minutesAndSeconds(seconds)}
            </time>
          )}
        </div>
        <div className={styles.window}>
          {clip ? <ClipPlayer clip={clip.file} /> : <Finder studio={studio} />}
        </div>
      </div>
      <footer className={styles.controls}>
        <div>
          {clip && (
            <IconButton
              name="Delete-01"
              size={28}
              label={translateText("DELETE_VIDEO")}
              onClick={(event) => {
                // A press on "Record" that follows isn't the second one on "Stop".
                notePress(event);
                onDelete();
              }}
            />
          )}
          {!clip && !isRecording && <FlipButton studio={studio} />}
        </div>
        {!clip && <RecordButton studio={studio} />}
        <div>
          <IconButton
            name="Send-01"
            label={translateText("SEND")}
            className={styles.send}
            disabled={!clip}
            onClick={() => clip && inBackground("Sending a video note", handleSend(clip))}
          />
        </div>
      </footer>
    </Screen>
  );
}

/** Records a short square video and plays it back. It sends nothing. */
export function VideoMessageRecorder(props: RecorderProps) {
  const [clip, setClip] = useState<Video>();
  const studio = useStudio(
    { side: "front", shortSide: NOTE_SIDE },
    {
      // Must not be called before useStudio has returned: `studio` is the very constant being
      // declared here, and reading it any earlier would throw, question mark or not.
      onClip(recorded) {
        studio?.rest();
        setClip(recorded);
      },
      onGone: props.onClose,
    },
  );
  // The hooks stand above this line, as React needs them in the same order at each render.
  if (!studio) return null;

  function handleRetake(): void {
    setClip(undefined);
    // The check for a missing studio doesn't reach into a hoisted function, so TypeScript wants
    // the question mark here.
    studio?.wake();
  }
  return <Stage {...props} studio={studio} clip={clip} onDelete={handleRetake} />;
}

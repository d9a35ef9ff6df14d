/*
 * Draws the pictures of a call: the own one, that of another participant, and the tiles of a
 * group, which are made of the other two. Each picture shows its stream only while there is one
 * and the camera is on, and lays the marks for a muted microphone or a camera turned off over it.
 * The components keep no state and follow the call they are given.
 */
import type { Call, CallParticipant } from "@/calls/currentCall";
import { translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import { Portrait } from "./Portrait";
import { nameOf, participantStatusOf } from "./phrases";
import styles from "./pictures.module.css";
import { StreamView } from "./StreamView";

interface OffMarksProps {
  isMuted: boolean;
  isCameraOff: boolean;
  size?: number;
}

/** What the person there has turned off. */
function OffMarks({ isMuted, isCameraOff, size = 20 }: OffMarksProps) {
  return (
    <span className={styles.marks}>
      {isCameraOff && <Icon name="camera-off" size={size} label={translateText("CAMERA_IS_OFF")} />}
      {isMuted && <Icon name="mic-off" size={size} label={translateText("MICROPHONE_IS_OFF")} />}
    </span>
  );
}

export function OwnPicture({ call, className }: { call: Call; className?: string }) {
  const { ownStream, isCameraOff, isMuted, isCameraFront } = call;
  // With the camera off the StreamView is removed, not covered, and the marks remain in the empty
  // frame. The front camera is mirrored, so that people see themselves as in a mirror.
  return (
    <div className={classNames(styles.picture, className)} data-testid="ownPicture">
      {ownStream && !isCameraOff && <StreamView stream={ownStream} isMirrored={isCameraFront} />}
      <OffMarks isMuted={isMuted} isCameraOff={isCameraOff} />
    </div>
  );
}

interface TheirPictureProps {
  participant: CallParticipant;
  isAudio: boolean;
  /** Fills the window, under the controls and the card that says who it is. */
  isLarge?: boolean;
}

export function TheirPicture({ participant, isAudio, isLarge }: TheirPictureProps) {
  const { person, stream, isCameraOff, isMuted } = participant;
  // Starts with stream itself, which also tells TypeScript that StreamView below never gets null.
  const isSeen = stream && !isAudio && !isCameraOff;
  // A large picture without a stream stays dark and has no portrait, because the caller card above
  // it shows one already. In an audio call the camera mark is left out, since no picture is
  // expected there.
  return (
    <div
      className={classNames(styles.picture, isLarge && styles.large, !isSeen && styles.dark)}
      data-testid="theirPicture"
    >
      {isSeen && <StreamView stream={stream} isFitted={isLarge} />}
      {!isSeen && !isLarge && <Portrait person={person} size={48} />}
      <OffMarks isMuted={isMuted} isCameraOff={isCameraOff && !isAudio} />
    </div>
  );
}

/** Of a call between several: everybody has a place, and the own picture the last. */
export function Tiles({ call }: { call: Call }) {
  // Keyed by number, so a person's video element stays in place when somebody else joins or
  // leaves. The status under a name goes away as soon as that participant has a stream, and an
  // audio call has no own tile.
  return (
    <ul className={styles.tiles} data-testid="callTiles">
      {call.participants.map((participant) => (
        <li key={participant.person.userNumber} className={styles.tile}>
          <TheirPicture participant={participant} isAudio={call.isAudio} />
          <p className={styles.caption}>
            <b className="one-line">{nameOf(participant.person)}</b>
            {!participant.stream && <span>{participantStatusOf(participant)}</span>}
          </p>
        </li>
      ))}
      {!call.isAudio && (
        <li className={styles.tile}>
          <OwnPicture call={call} />
          <p className={styles.caption}>
            <b className="one-line">{translateText("YOU")}</b>
          </p>
        </li>
      )}
    </ul>
  );
}

/*
 * Puts together the screen of one call: pictures at the back, header and caller card on top,
 * status and notices in the middle, controls at the bottom. Nearly everything is derived from the
 * call that is passed in; the height of the top bar is measured here, and useControlsHiding keeps
 * whether the controls are hidden. That one flag steers the styles, the inert bars, the slide of
 * the middle part and the margins of the own picture, so that these change together.
 */
import { useLayoutEffect, useRef, useState } from "react";
import { switchCamera } from "@/calls/controls";
import type { Call } from "@/calls/currentCall";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { Screen } from "@/ui/kit/frame/Screen";
import { Icon } from "@/ui/kit/icons/Icon";
import { Logo } from "@/ui/kit/marks/Brand";
import { slideFrom } from "@/ui/kit/motion";
import { watchSize } from "@/ui/kit/watchSize";
import { CallBox } from "../box/CallBox";
import { AnswerBar } from "./AnswerBar";
import { CallBar } from "./CallBar";
import { CallBitrate, mayDiagnose } from "./CallBitrate";
import { CallerCard } from "./CallerCard";
import styles from "./CallScreen.module.css";
import { CallStatus } from "./CallStatus";
import { OwnPicture, TheirPicture, Tiles } from "./Pictures";
import { QualityBanner } from "./QualityBanner";
import stage from "./stage.module.css";
import { useControlsHiding } from "./useControlsHiding";
import { useOwnPreview } from "./useOwnPreview";

/** Kept free for the controls. */
const BOTTOM_BAR = 130;
/** Between the card and one's own picture. */
const GAP = 8;
/**
 * Margins of the own picture once the controls are hidden. With a top bar 90 pixels high they go
 * from 98 (90 + GAP) and 130 to 16 and 24.
 */
const NO_BARS = { top: 16, bottom: 24 };

/**
 * Goes by the start time and not by the phase: a call that is reconnecting still counts as begun
 * as long as since is set.
 */
const hasBegun = ({ since }: Call) => since !== null;

function Header({ call, onMinimise }: { call: Call; onMinimise?: () => void }) {
  // Without onMinimise there is no way back and so no button for it. Switching the camera needs a
  // video call whose own stream is open and whose camera is on.
  return (
    <header className={styles.header}>
      {onMinimise && (
        <IconButton
          name="Back-01"
          size={26}
          label={translateText("MINIMISE_CALL")}
          onClick={onMinimise}
        />
      )}
      {call.participants.length > 1 ? (
        <h1 className={classNames(styles.title, "one-line")}>{translateText("GROUP_CALL")}</h1>
      ) : (
        <Logo size={30} className={styles.logo} />
      )}
      {!call.isAudio && call.ownStream && !call.isCameraOff && (
        <IconButton
          name="camera-reverse-outline"
          label={translateText("SWITCH_CAMERA")}
          className={styles.flip}
          onClick={() => inBackground("Switching the camera", switchCamera())}
        />
      )}
    </header>
  );
}

/** Until the other side is seen, the own camera fills the screen. */
function Background({ call }: { call: Call }) {
  // Called before the returns below, as React needs its hooks in a fixed order. For an audio call
  // the hook opens nothing and gives null.
  const preview = useOwnPreview(call);
  const [other, ...more] = call.participants;
  // Asked before isAudio, so a group gets its tiles in an audio call too, while an audio call
  // between two has nothing behind it.
  if (more.length > 0) return <Tiles call={call} />;
  if (call.isAudio) return null;
  // Once the call has begun, the other side keeps this place even without a stream. Before that
  // the preview only fills in for a missing own stream, and does so in a copy, which leaves the
  // call itself unchanged.
  return (
    <div className={styles.background}>
      {other.stream || hasBegun(call) ? (
        <TheirPicture participant={other} isAudio={false} isLarge />
      ) : (
        <OwnPicture
          call={{ ...call, ownStream: call.ownStream ?? preview }}
          className={styles.dimmed}
        />
      )}
    </div>
  );
}

interface CallScreenProps {
  call: Call;
  /** Absent while there is nothing to go back to. */
  onMinimise?: () => void;
}

export function CallScreen({ call, onMinimise }: CallScreenProps) {
  const { mayHide, isHidden, toggle } = useControlsHiding(call);
  const { isAudio, phase, participants } = call;
  const isGroup = participants.length > 1;
  // For a call between two this has to match the choice in Background. When their picture takes
  // the back, the own one moves into the CallBox; if the two conditions drifted apart, the own
  // picture would show twice or not at all.
  const isSeen = !isAudio && (hasBegun(call) || participants[0].stream !== null);
  const top = useRef<HTMLDivElement>(null);
  const middle = useRef<HTMLDivElement>(null);
  const [topBar, setTopBar] = useState(0);
  useLayoutEffect(() => {
    const bar = top.current;
    // What watchSize returns serves as the cleanup of the effect. The bar stays mounted as long as
    // the screen does, so the empty dependency list is enough, and later changes of its height
    // still reach the state.
    if (bar) return watchSize([bar], () => setTopBar(bar.offsetHeight));
  }, []);
  // Runs before the browser paints, so the middle part starts its slide from the old place instead
  // of jumping. With a bar of 120 pixels, hiding slides from 120 and the cleanup from -120 when
  // the controls return. Height and element are kept in constants, because the cleanup needs the
  // same distance and the refs may already be empty when the screen goes away.
  useLayoutEffect(() => {
    if (!isHidden || !top.current || !middle.current) return;
    const { offsetHeight } = top.current;
    const rest = middle.current;
    slideFrom(rest, offsetHeight);
    return () => slideFrom(rest, -offsetHeight);
  }, [isHidden]);

  // The touch area lies outside the two inert parts: hidden controls can't be pressed or focused,
  // yet a press on the picture still brings them back.
  return (
    <Screen
      background={isAudio ? "call" : "plain"}
      className={classNames(stage.stage, !isAudio && styles.video, isHidden && styles.bare)}
      data-testid="callScreen"
      data-phase={phase}
    >
      <Background call={call} />
      {mayHide && (
        <button
          type="button"
          aria-label={translateText("TOGGLE_CALL_CONTROLS")}
          aria-expanded={!isHidden}
          className={styles.touchArea}
          onClick={toggle}
        />
      )}
      <div ref={top} className={styles.top} inert={isHidden}>
        <Header call={call} onMinimise={onMinimise} />
        {!isGroup && !isAudio && (
          <div className={styles.card}>
            <CallerCard person={participants[0].person} isCompact />
          </div>
        )}
      </div>
      <div
        ref={middle}
        className={classNames(
          stage.middle,
          styles.middle,
          isSeen && styles.seen,
          isGroup && styles.grouped,
        )}
      >
        {!isGroup && isAudio && (
          <CallerCard person={participants[0].person} isMuted={participants[0].isMuted} />
        )}
        <CallStatus call={call} />
        <QualityBanner call={call} />
        {phase === "connected" && (
          <>
            {isAudio && globalState.currentRegion.toLowerCase() === "cn" && (
              <p className={styles.secure}>{translateText("CHINA_KEEP_CALL_ACTIVE")}</p>
            )}
            {mayDiagnose() && <CallBitrate />}
          </>
        )}
      </div>
      <div className={styles.bottom} inert={isHidden}>
        {!isSeen && !isGroup && (
          <p className={styles.secure}>
            <Icon name="lock-closed" size={14} />
            {translateText("END_TO_END_ENCRYPTED")}
          </p>
        )}
        {phase === "incoming" ? <AnswerBar call={call} /> : <CallBar call={call} />}
      </div>
      {isSeen && !isGroup && phase !== "ended" && (
        <CallBox
          {...(isHidden ? NO_BARS : { top: topBar + GAP, bottom: BOTTOM_BAR })}
          isSmall={isHidden}
        >
          <OwnPicture call={call} />
        </CallBox>
      )}
    </Screen>
  );
}

/*
 * Tells a tap from a hold on one button, for pointers and keys alike. `down` starts a wait of
 * HOLD_MS and `up` ends it: released after 400 ms it is a tap, while after 1,500 ms onHold has
 * already run and onRelease follows. `press` carries the state from one to the other without a new
 * render.
 */
import { type KeyboardEvent, useEffect, useRef } from "react";
import { translateText } from "@/core/texts";
import { isByPointer } from "@/ui/kit/gestures/byPointer";
import { onceHeld } from "@/ui/kit/gestures/onceHeld";
import styles from "./camera.module.css";

const HOLD_MS = 1000;
const isPress = ({ key }: KeyboardEvent) => key === " " || key === "Enter";

interface ShutterProps {
  isRecording: boolean;
  onTap(): void;
  onHold(): void;
  /** The end of a hold, also when the system takes the finger away. */
  onRelease(): void;
}

export function Shutter({ isRecording, onTap, onHold, onRelease }: ShutterProps) {
  const press = useRef({ callOff: () => {}, finger: 0, isDown: false, isHeld: false }).current;
  // A wait that outlived the button would call onHold with no release to follow.
  useEffect(() => () => press.callOff(), [press]);

  /** Another finger on the button neither begins anew nor lets go. */
  function down(finger = 0): void {
    if (press.isDown) return;
    const callOff = onceHeld(HOLD_MS, () => {
      press.isHeld = true;
      onHold();
    });
    Object.assign(press, { callOff, finger, isDown: true, isHeld: false });
  }

  // A cancelled pointer or a lost focus passes false: a short press then does nothing, but a hold
  // is still released.
  function up(isTap: boolean, finger = press.finger): void {
    if (!press.isDown || finger !== press.finger) return;
    press.callOff();
    press.isDown = false;
    if (press.isHeld) onRelease();
    else if (isTap) onTap();
  }

  return (
    <button
      type="button"
      aria-label={translateText("TAKE_PHOTO")}
      className={styles.shutter}
      data-recording={isRecording || undefined}
      onPointerDown={({ button, currentTarget, pointerId }) => {
        if (button !== 0) return;
        // Keeps the pointer's events coming here when the finger slides off, so that its release
        // isn't missed.
        currentTarget.setPointerCapture(pointerId);
        down(pointerId);
      }}
      onPointerUp={({ pointerId }) => up(true, pointerId)}
      onPointerCancel={({ pointerId }) => up(false, pointerId)}
      onBlur={() => up(false)}
      onContextMenu={(event) => event.preventDefault()}
      onKeyDown={(event) => {
        if (!isPress(event)) return;
        event.preventDefault();
        if (!event.repeat) down();
      }}
      onKeyUp={(event) => {
        if (!isPress(event)) return;
        event.preventDefault();
        up(true);
      }}
      // Only a screen reader's click comes without any of the above.
      onClick={(event) => !isByPointer(event) && onTap()}
    />
  );
}

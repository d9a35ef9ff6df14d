/**
 * "Send", the microphone and "Stop" take each other's place, so that the second of a hasty double tap
 * would record, or send a note unheard.
 */
import type { MouseEvent } from "react";

const DOUBLE_TAP_MS = 300;
let pressedAt = Number.NEGATIVE_INFINITY;

export function notePress({ timeStamp }: MouseEvent): void {
  pressedAt = timeStamp;
}

export const isSecondTap = ({ timeStamp }: MouseEvent) => timeStamp - pressedAt < DOUBLE_TAP_MS;

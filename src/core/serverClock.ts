import { globalState } from "./globalState";
import { prefs } from "./prefs";

/**
 * The server read its clock some time between `askedAt` and now. An offset that fits is kept:
 * one measured anew is short by the whole delay, which sorts an answer before its question.
 */
export function setClock(serverTime: number, askedAt: number): void {
  const standing = globalState.timeOffsetInMiliSeconds;
  const measured = Math.trunc(serverTime - Date.now());
  const offset = standing >= measured && standing <= serverTime - askedAt ? standing : measured;
  globalState.timeOffsetInMiliSeconds = offset;
  prefs.timeOffsetInMiliSeconds.set(offset);
}

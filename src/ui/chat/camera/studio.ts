/** The camera behind a chat's screens: switching it, resting it, and recording. */
import { currentUserNumber } from "@/core/account";
import { alertService, showMessage } from "@/core/alerts";
import { mayShowChats, subscribeToLock } from "@/core/appLock";
import { withDeadline } from "@/core/async/deadline";
import { EListners } from "@/core/channels";
import { createRecordStore } from "@/core/createStore";
import { inBackground, logFailure } from "@/core/debugLog";
import { allOf, emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { watchSight } from "@/core/sight";
import { callState, isInCall } from "@/core/state/calls";
import { type TextKey, translateText } from "@/core/texts";
import { type CameraSide, device, type LiveCamera, type Recording } from "@/device";
import { explainCamera } from "@/services/device/permissions";
import type { Video } from "@/services/pickers/videos";

export const LONGEST_SECONDS = 30;
const SHORTEST_SECONDS = 2;
const REPORT_MS = 100;
const STOP_MS = 4000;
const NOTICE_MS = 2000;

export interface StudioState {
  side: CameraSide;
  /** None while the camera starts or rests, or the app is hidden. */
  camera: LiveCamera | undefined;
  phase: "ready" | "recording" | "stopping";
  /** Of the running recording. */
  seconds: number;
}

/** How the camera is opened first. */
export interface Opening {
  side: CameraSide;
  shortSide: number;
}

export interface StudioEvents {
  onClip(clip: Video): void;
  /** The camera is off for good, and the person knows why. */
  onGone(): void;
}

export type Studio = ReturnType<typeof openStudio>;

export function notice(key: TextKey, ...values: (string | number)[]): void {
  showMessage(translateText(key, ...values), "neutral", { durationMs: NOTICE_MS });
}

/** Behind the call's own window nobody is looking, and the call may need the camera itself. */
const isCovered = () => callState.get().isCallLayerVisible;

const mayRun = () => device.appState.current() === "active" && mayShowChats();

/** Tells the person once he is back. Nobody else learns that there was a recording. */
function tellOnReturn(key: TextKey): void {
  const account = currentUserNumber();
  function tell(): void {
    const isTheirs = currentUserNumber() === account;
    if (isTheirs && !mayRun()) return;
    stop();
    if (isTheirs) alertService.show(translateText(key));
  }
  const stop = watchSight(tell);
}

async function clipFrom(recording: Recording): Promise<Video | undefined> {
  try {
    const file = await withDeadline(recording.stop(), STOP_MS, "Stopping a recording");
    // A phone that is too busy may have recorded the sound alone, and this rejects that.
    return { ...(await device.videos.describeClip(file)), file };
  } catch (error) {
    logFailure("Recording a video", error);
    return undefined;
  }
}

/**
 * A camera that is on only while it may be, with one recording at a time. What it takes stays in
 * memory, so whatever ends it leaves no file.
 */
export function openStudio({ side, shortSide }: Opening, events: StudioEvents) {
  const state = createRecordStore<StudioState>({
    side,
    camera: undefined,
    phase: "ready",
    seconds: 0,
  });
  /** Counts the times that the camera was switched: what belongs to an earlier one comes too late. */
  let take = 0;
  let isWanted = true;
  let recording: Recording | undefined;
  /** Whether the last recording has become a clip. */
  let finishing = Promise.resolve(false);
  let reports: ReturnType<typeof setInterval> | undefined;
  let hadCall = isInCall();
  let wasCovered = isCovered();

  function switchOff(): void {
    take++;
    clearInterval(reports);
    if (state.get().phase !== "ready" && !mayRun()) tellOnReturn("RECORDING_DROPPED");
    recording = undefined;
    state.get().camera?.close();
    state.set({ camera: undefined, phase: "ready", seconds: 0 });
  }

  async function switchOn(): Promise<void> {
    const instead = state.get().camera;
    switchOff();
    const mine = take;
    const request = { side: state.get().side, shortSide, withSound: !isInCall(), instead };
    try {
      const camera = await device.camera.open(request, () => {
        if (mine === take) inBackground("Losing the camera", lose());
      });
      if (mine === take) state.set({ camera });
      else camera.close();
    } catch (error) {
      if (mine !== take) return;
      logFailure("Opening the camera", error);
      leave();
      explainCamera(error);
    }
  }

  function start(): void {
    if (!isWanted || !mayRun()) return;
    if (isCovered()) switchOff();
    else inBackground("Starting the camera", switchOn());
  }

  function leave(): void {
    close();
    events.onGone();
  }

  async function lose(): Promise<void> {
    const mine = take;
    if ((await finish()) || mine !== take) return;
    leave();
    alertService.show(translateText("CAMERA_LOST"));
  }

  function flip(): void {
    // The running recording has to be finished first.
    if (state.get().phase !== "ready") return;
    const next = state.get().side === "back" ? "front" : "back";
    globalState.lastInAppCameraPhase = next;
    state.set({ side: next });
    start();
  }

  function begin(camera: LiveCamera): void {
    recording = camera.record();
    if (!camera.hasSound) notice("RECORDING_WITHOUT_SOUND");
    state.set({ phase: "recording", seconds: 0 });
    reports = setInterval(() => {
      const seconds = Math.floor((recording?.elapsedMs() ?? 0) / 1000);
      state.set({ seconds });
      if (seconds >= LONGEST_SECONDS) void finish();
    }, REPORT_MS);
  }

  function record(): void {
    const { camera, phase } = state.get();
    try {
      if (isInCall()) notice("CANT_USE_CAMERA_DURING_CALL");
      else if (camera && phase === "ready") begin(camera);
    } catch (error) {
      logFailure("Recording a video", error);
      notice("RECORDING_FAILED");
    }
  }

  async function takeClip(running: Recording): Promise<boolean> {
    const mine = take;
    const isWhole = running.elapsedMs() >= SHORTEST_SECONDS * 1000;
    const clip = await clipFrom(running);
    if (mine !== take) return false;
    state.set({ phase: "ready", seconds: 0 });
    if (isWhole && clip) {
      events.onClip(clip);
      return true;
    }
    notice(isWhole ? "RECORDING_FAILED" : "VIDEO_MUST_BE_GREATER_THAN_ONE_SECOND");
    return false;
  }

  /** A recording that is long enough goes to `onClip`. Tells whether there was one. */
  async function finish(): Promise<boolean> {
    if (!recording) return state.get().phase === "stopping" && finishing;
    const running = recording;
    recording = undefined;
    clearInterval(reports);
    state.set({ phase: "stopping" });
    finishing = takeClip(running);
    return finishing;
  }

  /** The camera goes off until `wake`. */
  function rest(): void {
    isWanted = false;
    switchOff();
  }

  function wake(): void {
    isWanted = true;
    start();
  }

  /** The microphone belongs to the call. */
  async function followCall(): Promise<void> {
    if (isInCall() === hadCall && isCovered() === wasCovered) return;
    [hadCall, wasCovered] = [isInCall(), isCovered()];
    // The running recording has to be finished first.
    if (state.get().phase === "stopping") return;
    const mine = take;
    await finish();
    if (mine === take) start();
  }

  const stopFollowing = allOf(
    device.appState.onChange((now) => (now === "active" ? start() : switchOff())),
    // One that rests has taken what it was opened for, and holds that.
    subscribeToLock(() => mayShowChats() || !isWanted || leave()),
    callState.subscribe(() => inBackground("Leaving the microphone to a call", followCall())),
  );

  function close(): void {
    stopFollowing();
    rest();
  }

  emitLocalEvent(EListners.audio_message_listner, "");
  start();
  const { get, subscribe } = state;
  return { get, subscribe, flip, record, finish, rest, wake, close };
}

/*
 * Runs in the page of each phone and notes the moments of a call on a clock that both pages share,
 * so that a press in one can be subtracted from a picture in the other. `awaitPicture` has to be
 * called before each call, because it sets the promise that `pictureShownAt` hands out.
 * `connectBare` leaves the app's call code out and connects the page to itself.
 */
import { answerCall } from "@/calls/controls";
import { currentCall } from "@/calls/currentCall";
import { dial } from "../../../e2e/probes/calls.probe";

export { hangUp, watchConnections } from "../../../e2e/probes/calls.probe";

const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));

/**
 * Resolves with the first truthy value that `look` returns, and then ends its subscription.
 */
function until<Found>(look: () => Found | null | undefined): Promise<Found> {
  return new Promise((resolve) => {
    const check = () => {
      const found = look();
      if (!found) return;
      stop();
      resolve(found);
    };
    const stop = currentCall.subscribe(check);
    // Covers a state that already fits when the wait begins, for which no further change may come.
    queueMicrotask(check);
  });
}

/** The pages of one machine share its clock. */
const now = () => performance.timeOrigin + performance.now();

/**
 * Replaced by each `awaitPicture`, so every round has a promise of its own.
 */
let shown: Promise<number>;

/** Resolves `pictureShownAt` once the other person's first picture has been drawn. */
export function awaitPicture(): void {
  const video = document.createElement("video");
  document.body.append(video);
  // Not awaited, so that the press can follow while this still waits for a stream.
  shown = until(() => currentCall.get()?.participants[0].stream).then(async (stream) => {
    stream.attachTo(video);
    await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
    video.remove();
    return now();
  });
}

export const pictureShownAt = () => shown;

export async function press(userNumber: string): Promise<number> {
  // Taken before dialling, so that the work of `dial` counts towards the ring.
  const pressedAt = now();
  await dial(userNumber, false);
  return pressedAt;
}

export async function cardShownAt(): Promise<number> {
  await until(() => currentCall.get()?.phase === "incoming");
  // The state changes before the page has drawn it, so the moment is taken in the next frame.
  await nextFrame();
  return now();
}

export function accept(): number {
  const acceptedAt = now();
  // Not awaited: the connection that follows is measured through `pictureShownAt`.
  void answerCall();
  return acceptedAt;
}

/** Two connections of this page, from the camera to the first picture on both. */
export async function connectBare(): Promise<number> {
  const begunAt = now();
  const media = await navigator.mediaDevices.getUserMedia({ audio: true, video: true });
  const [caller, callee] = [new RTCPeerConnection(), new RTCPeerConnection()];
  caller.onicecandidate = ({ candidate }) => candidate && void callee.addIceCandidate(candidate);
  callee.onicecandidate = ({ candidate }) => candidate && void caller.addIceCandidate(candidate);
  // Each function runs up to its first wait at once, so both `ontrack` handlers are set before the
  // negotiation below can fire them.
  const pictures = [caller, callee].map(async (connection) => {
    const stream = await new Promise<MediaStream | undefined>((resolve) => {
      connection.ontrack = ({ track, streams }) => track.kind === "video" && resolve(streams[0]);
    });
    const video = document.createElement("video");
    Object.assign(video, { muted: true, autoplay: true, srcObject: stream });
    document.body.append(video);
    await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
    video.remove();
  });
  // Both sides add their tracks before the offer, so one offer and one answer carry pictures both
  // ways.
  for (const track of media.getTracks()) {
    caller.addTrack(track, media);
    callee.addTrack(track, media);
  }
  await caller.setLocalDescription();
  if (caller.localDescription) await callee.setRemoteDescription(caller.localDescription);
  // Without an argument this makes an answer, because the offer has been set just before.
  await callee.setLocalDescription();
  if (callee.localDescription) await caller.setRemoteDescription(callee.localDescription);
  await Promise.all(pictures);
  const took = now() - begunAt;
  for (const connection of [caller, callee]) connection.close();
  // Closing a connection doesn't stop its tracks, and the camera would stay on.
  for (const track of media.getTracks()) track.stop();
  return took;
}

import { createListeners } from "../../shared/listeners";
import type { CallStream, OwnMedia, VideoWishes } from "../../types";

/** What stands behind an `OwnMedia`. */
interface Source {
  stream: MediaStream;
  senders: Set<RTCRtpSender>;
}

const sources = new WeakMap<OwnMedia, Source>();

export function sourceOf(media: OwnMedia): Source {
  const source = sources.get(media);
  if (!source) throw new Error("These media come from another device");
  return source;
}

export function asCallStream(stream: MediaStream): CallStream {
  return {
    id: stream.id,
    attachTo(element) {
      Object.assign(element, { muted: true, playsInline: true, autoplay: true });
      if (element.srcObject !== stream) element.srcObject = stream;
    },
  };
}

function enable(tracks: MediaStreamTrack[], isOn: boolean): void {
  for (const track of tracks) track.enabled = isOn;
}

const cameraWishes = ({ width, height, frameRate }: VideoWishes, isFront: boolean) => ({
  width: { ideal: width },
  height: { ideal: height },
  frameRate: { max: frameRate },
  facingMode: isFront ? "user" : "environment",
});

const { add: onMediaLost, tell: tellLost } = createListeners();

export { onMediaLost };

/**
 * Resolves when another device has been plugged in, or a refusal was taken back, or the person
 * returns, perhaps from the app that had taken the microphone or camera.
 */
async function nextChance(kind: string): Promise<void> {
  const name = kind === "audio" ? "microphone" : "camera";
  const permission = await navigator.permissions.query({ name }).catch(() => undefined);
  const waiting = new AbortController();
  await new Promise((resolve) => {
    navigator.mediaDevices.addEventListener("devicechange", resolve, waiting);
    permission?.addEventListener("change", resolve, waiting);
    document.addEventListener("visibilitychange", resolve, waiting);
  });
  waiting.abort();
}

export async function openMedia(video?: VideoWishes): Promise<OwnMedia> {
  const stream = await navigator.mediaDevices.getUserMedia({
    audio: true,
    video: video ? cameraWishes(video, true) : false,
  });
  const senders = new Set<RTCRtpSender>();
  let isFront = true;
  let isStopped = false;
  let isToldLost = false;

  const wishesFor = (kind: string, front: boolean): MediaStreamConstraints =>
    kind === "audio" || !video ? { audio: true } : { video: cameraWishes(video, front) };

  /** Opens a device of this kind in the place of the last, for everybody who gets to hear or see it. */
  async function renew(kind: string, front = isFront): Promise<void> {
    const opened = await navigator.mediaDevices.getUserMedia(wishesFor(kind, front));
    const [next] = opened.getTracks();
    if (!next || isStopped) {
      next?.stop();
      return;
    }
    const old = stream.getTracks().find((track) => track.kind === kind);
    next.enabled = old?.enabled ?? true;
    if (old) stream.removeTrack(old);
    // When two devices were asked for at once, nobody else would close the first.
    old?.stop();
    stream.addTrack(next);
    follow(next);
    const affected = [...senders].filter(({ track }) => track?.kind === kind);
    await Promise.all(affected.map((sender) => sender.replaceTrack(next)));
    isFront = front;
  }

  /** When a track's device is unplugged or forbidden, another one takes over as soon as there is one. */
  function follow(track: MediaStreamTrack): void {
    async function replace(): Promise<void> {
      while (!isStopped) {
        try {
          await renew(track.kind);
          isToldLost = false;
          return;
        } catch {
          if (isStopped) return;
          // Once, though microphone and camera may go together.
          if (!isToldLost) tellLost();
          isToldLost = true;
          await nextChance(track.kind);
        }
      }
    }
    track.addEventListener("ended", replace);
  }
  stream.getTracks().forEach(follow);

  /** Most phones open one camera at a time, so the old one goes first. */
  async function turnTo(front: boolean): Promise<void> {
    for (const track of stream.getVideoTracks()) track.stop();
    await renew("video", front);
  }

  const media: OwnMedia = {
    ...asCallStream(stream),
    setMicrophone: (isOn) => enable(stream.getAudioTracks(), isOn),
    setCamera: (isOn) => enable(stream.getVideoTracks(), isOn),
    async switchCamera() {
      if (!video) return isFront;
      const before = isFront;
      await turnTo(!before).catch(() => turnTo(before));
      return isFront;
    },
    stop() {
      isStopped = true;
      for (const track of stream.getTracks()) track.stop();
    },
  };
  sources.set(media, { stream, senders });
  return media;
}

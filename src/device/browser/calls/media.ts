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

export async function openMedia(video?: VideoWishes): Promise<OwnMedia> {
  const stream = await navigator.mediaDevices.getUserMedia({
    audio: true,
    video: video ? cameraWishes(video, true) : false,
  });
  const senders = new Set<RTCRtpSender>();
  let isFront = true;
  let isStopped = false;

  /** Most phones open one camera at a time, so the old one goes first. */
  async function turnTo(wishes: VideoWishes, front: boolean): Promise<void> {
    const [old] = stream.getVideoTracks();
    old?.stop();
    const opened = await navigator.mediaDevices.getUserMedia({
      video: cameraWishes(wishes, front),
    });
    const [next] = opened.getVideoTracks();
    if (!next || isStopped) {
      next?.stop();
      return;
    }
    next.enabled = old?.enabled ?? true;
    if (old) stream.removeTrack(old);
    stream.addTrack(next);
    const picture = [...senders].filter(({ track }) => track?.kind === "video");
    await Promise.all(picture.map((sender) => sender.replaceTrack(next)));
    isFront = front;
  }

  const media: OwnMedia = {
    ...asCallStream(stream),
    setMicrophone: (isOn) => enable(stream.getAudioTracks(), isOn),
    setCamera: (isOn) => enable(stream.getVideoTracks(), isOn),
    async switchCamera() {
      if (!video) return isFront;
      const before = isFront;
      await turnTo(video, !before).catch(() => turnTo(video, before));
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

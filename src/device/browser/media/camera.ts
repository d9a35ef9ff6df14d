/*
 * Opens a camera and turns it into an object that shows, lights, zooms, photographs and records.
 * Opening gets a stream, waits until a hidden video element has its first picture, and wraps both.
 * Photos are drawn from that element while recordings take the stream itself, so closing has to
 * end both. A live camera can be given to the next `open` as `instead`, which is how a device
 * whose cameras name no side moves on to another.
 */
import { CameraError } from "../../errors";
import type { Camera, CameraRequest, FlashMode, LiveCamera } from "../../types";
import { drawAsJpeg } from "./drawing";
import { recordStream, switchOff } from "./recording";

const FRAMES_PER_SECOND = 20;
const SOUND = { channelCount: 1 };
/** H.264 and AAC play on every phone. */
const FORMATS = ["video/mp4;codecs=avc1,mp4a.40.2", "video/mp4;codecs=avc1,opus", "video/mp4"];
const BITRATES = { videoBitsPerSecond: 4_000_000, audioBitsPerSecond: 64_000 };
const FIRST_PICTURE_MS = 10_000;
/** The camera needs a moment to get used to the light. */
const EXPOSURE_MS = 400;
/** Of 255. */
const DARK_BELOW = 50;
const MEASURED_SIDE = 16;
const PHOTO_QUALITY = 95;
/** Beyond any camera, so that the photo is cut to its shape and never scaled. */
const FULL_HEIGHT = 100_000;

/** The browser's own types leave out what only some phones have. */
interface Abilities extends MediaTrackCapabilities {
  torch?: boolean;
  zoom?: { min: number; max: number };
}

/**
 * Names that aren't listed, and errors that are no DOMException, such as a first picture that
 * never came, end up as "busy".
 */
const REASONS: Record<string, CameraError["reason"]> = {
  NotAllowedError: "refused",
  SecurityError: "refused",
  NotFoundError: "missing",
  OverconstrainedError: "missing",
};

async function findCameras(): Promise<MediaDeviceInfo[]> {
  const devices = await navigator.mediaDevices.enumerateDevices();
  return devices.filter(({ kind }) => kind === "videoinput");
}

const idOf = (stream: MediaStream) => stream.getVideoTracks()[0]?.getSettings().deviceId;
const sideOf = (stream: MediaStream) => stream.getVideoTracks()[0]?.getSettings().facingMode;

/** By a live camera, for `instead`. */
const streams = new WeakMap<LiveCamera, MediaStream>();

async function pictureFor(request: CameraRequest): Promise<MediaTrackConstraints> {
  const { side, shortSide, instead } = request;
  // Wishes only: a short side of 720 asks for 1280 by 720, and a camera without that size still
  // opens with the nearest it has.
  const picture = {
    width: { ideal: (shortSide * 16) / 9 },
    height: { ideal: shortSide },
    frameRate: { ideal: FRAMES_PER_SECOND },
  };
  const former = instead && streams.get(instead);
  // A desktop's cameras don't say which way they look, so each has its turn.
  if (former && !sideOf(former)) {
    const ids = (await findCameras()).map(({ deviceId }) => deviceId);
    // Goes round: after the last of three, (2 + 1) % 3 leads back to the first. An unknown id
    // gives -1 and so the first as well. With no cameras the index is NaN, nothing is found, and
    // the side decides.
    const next = ids[(ids.indexOf(idOf(former) ?? "") + 1) % ids.length];
    // With `ideal` the browser could pick the former camera again.
    if (next) return { ...picture, deviceId: { exact: next } };
  }
  return { ...picture, facingMode: { ideal: side === "front" ? "user" : "environment" } };
}

async function openStream(request: CameraRequest): Promise<MediaStream> {
  const { mediaDevices } = navigator;
  const video = await pictureFor(request);
  if (!request.withSound) return mediaDevices.getUserMedia({ video });
  // Whoever keeps the microphone to themselves can still take photos.
  return mediaDevices
    .getUserMedia({ video, audio: SOUND })
    .catch(() => mediaDevices.getUserMedia({ video }));
}

async function showFirstPicture(stream: MediaStream): Promise<HTMLVideoElement> {
  const view = document.createElement("video");
  // Muted, or the page would play back what its own microphone hears.
  Object.assign(view, { muted: true, playsInline: true, srcObject: stream });
  // A `video` that isn't on the page yet has to be told to play. If the browser refuses, it still
  // shows its first picture.
  view.play().catch(() => {});
  let deadline: ReturnType<typeof setTimeout> | undefined;
  await new Promise((resolve, reject) => {
    // A camera can grant its stream and yet deliver no picture, which would leave `open` waiting
    // forever.
    deadline = setTimeout(() => reject(new CameraError("busy")), FIRST_PICTURE_MS);
    view.onloadeddata = resolve;
  }).finally(() => clearTimeout(deadline));
  return view;
}

function isDark(view: HTMLVideoElement): boolean {
  const context = new OffscreenCanvas(MEASURED_SIDE, MEASURED_SIDE).getContext("2d");
  if (!context) return false;
  // The whole picture is squeezed into 16 by 16 pixels, so that the average below covers just 768
  // colour values.
  context.drawImage(view, 0, 0, MEASURED_SIDE, MEASURED_SIDE);
  const { data } = context.getImageData(0, 0, MEASURED_SIDE, MEASURED_SIDE);
  // Every fourth byte is opacity, always 255 here, and would make a dark picture seem brighter.
  const colours = data.filter((_, index) => index % 4 !== 3);
  return colours.reduce((sum, value) => sum + value, 0) / colours.length < DARK_BELOW;
}

function control(stream: MediaStream, view: HTMLVideoElement, canFlip: boolean): LiveCamera {
  const [track] = stream.getVideoTracks();
  // Not every browser has `getCapabilities`. Without it there is no torch, and the zoom stays at
  // 1.
  const abilities: Abilities = track?.getCapabilities?.() ?? {};
  const hasTorch = abilities.torch === true;
  let isTorchOn = false;
  let recording: ReturnType<LiveCamera["record"]> | undefined;

  async function apply(setting: object): Promise<void> {
    // A track that has ended takes no more settings, so a photo that finishes after `close` can
    // still ask for the torch to go off.
    if (track?.readyState === "live") await track.applyConstraints({ advanced: [setting] });
  }

  async function setTorch(isOn: boolean): Promise<void> {
    if (!hasTorch || isTorchOn === isOn) return;
    isTorchOn = isOn;
    await apply({ torch: isOn });
  }

  // Tells whether this call lit the torch. One that was already on isn't counted, so `takePhoto`
  // leaves it burning.
  async function lightUp(flash: FlashMode): Promise<boolean> {
    const isWanted = flash === "on" || (flash === "auto" && isDark(view));
    if (!isWanted || !hasTorch || isTorchOn) return false;
    await setTorch(true);
    await new Promise((resolve) => setTimeout(resolve, EXPOSURE_MS));
    return true;
  }

  return {
    facesPerson: sideOf(stream) !== "environment",
    hasTorch,
    hasSound: stream.getAudioTracks().length > 0,
    canFlip,
    mostZoom: abilities.zoom ? abilities.zoom.max / abilities.zoom.min : 1,
    showIn(place) {
      place.replaceChildren(view);
      // Moving the element has paused it.
      view.play().catch(() => {});
    },
    setTorch,
    // The factor counts from the camera's least zoom. With a range of 100 to 400, `mostZoom` is 4
    // and a factor of 2 sets 200.
    setZoom: (factor) => apply({ zoom: factor * (abilities.zoom?.min ?? 1) }),
    async takePhoto({ flash, shape }) {
      const isLit = await lightUp(flash);
      try {
        const size = { width: view.videoWidth, height: view.videoHeight };
        // `shape` is width divided by height. At 0.75 a view of 1920 by 1080 has to fill 75,000 by
        // 100,000; the height decides, and since nothing is enlarged the photo becomes 810 by
        // 1080.
        const full = { width: FULL_HEIGHT * shape, height: FULL_HEIGHT };
        const wish = { ...full, fit: "cover", quality: PHOTO_QUALITY } as const;
        return (await drawAsJpeg(view, size, wish)).file;
      } finally {
        if (isLit) await setTorch(false);
      }
    },
    record() {
      recording = recordStream(stream, { formats: FORMATS, ...BITRATES }, {});
      return recording;
    },
    close() {
      // Before the tracks stop, or the recording would count as one that was lost. If it has
      // already ended, this changes nothing.
      void recording?.stop();
      switchOff(stream);
      view.srcObject = null;
      view.remove();
    },
  };
}

export const camera: Camera = {
  async open(request, onLost) {
    let stream: MediaStream | undefined;
    try {
      stream = await openStream(request);
      const view = await showFirstPicture(stream);
      // Counted once at opening; a camera plugged in later doesn't change `canFlip`.
      const live = control(stream, view, (await findCameras()).length > 1);
      streams.set(live, stream);
      // Not raised by our own `stop`.
      stream.getVideoTracks()[0]?.addEventListener("ended", onLost);
      return live;
    } catch (error) {
      // Whatever fails after the stream has opened would otherwise leave the camera running.
      if (stream) switchOff(stream);
      const name = error instanceof DOMException ? error.name : "";
      throw new CameraError(REASONS[name] ?? "busy");
    }
  },
};

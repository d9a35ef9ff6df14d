import { delay } from "@/core/async/deadline";
import { whileAway } from "@/core/state/away";
import { device, type LiveCamera } from "@/device";
import { CameraError } from "@/device/errors";
import { openReader } from "./reader";

/** Between two pictures: quick enough for a hand, and easy on the battery. */
const PAUSE_MS = 120;
const REQUEST = { side: "back", shortSide: 720, withSound: false } as const;

export interface ScanEvents {
  onReady(camera: LiveCamera): void;
  /** Called again and again, for as long as a code is in sight. */
  onScanned(text: string): void;
  /** Called for each picture without a code. */
  onNothing?(): void;
  /** The camera is off. */
  onError(error: unknown): void;
}

/** The browser's question for the camera, until it is answered. Leaving the app doesn't end it. */
let prompt: Promise<LiveCamera> | undefined;

function openCamera(onLost: () => void): Promise<LiveCamera> {
  prompt = whileAway("prompt", () => device.camera.open(REQUEST, onLost)).finally(() => {
    prompt = undefined;
  });
  return prompt;
}

/** Shows the camera's picture in `place` and reads it, until the returned function is called. */
export function startScanning(place: HTMLElement, events: ScanEvents): () => void {
  const reader = openReader();
  let camera: LiveCamera | undefined;
  let isOver = false;

  function stop(): void {
    isOver = true;
    camera?.close();
    reader.close();
  }

  function fail(error: unknown): void {
    if (isOver) return;
    stop();
    events.onError(error);
  }

  async function run(): Promise<void> {
    const lose = () => fail(new CameraError("busy"));
    // Asked anew at each return, the browser's question would keep the app from ever locking.
    await prompt;
    if (isOver) return;
    camera = await openCamera(lose);
    if (isOver) return camera.close();
    camera.showIn(place);
    events.onReady(camera);
    const view = place.querySelector("video");
    while (!isOver && view) {
      if (view.videoWidth) {
        const text = await reader.read(await createImageBitmap(view));
        if (isOver) return;
        if (text) events.onScanned(text);
        else events.onNothing?.();
      }
      await delay(PAUSE_MS);
    }
  }

  run().catch(fail);
  return stop;
}

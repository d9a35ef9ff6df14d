/*
 * Plays a phone's camera for tests. Opening it fails with the reason in `answers`, or notes the
 * side in `acts` and gives a camera whose torch, recordings and closing are noted there too. The
 * `onLost` of the latest opening is kept, so that the test can call it through `unplugCamera`.
 */
import { CameraError } from "../errors";
import type { Camera } from "../types";

export interface CameraAnswers {
  camera?: CameraError["reason"];
  /** How long every recording has run. */
  recordedMs?: number;
}

export interface CameraControls {
  /** Takes the camera away while it is on. */
  unplugCamera(): void;
}

/** A photo is the text "photo", a recording the text "clip". */
export function createMemoryCamera(
  answers: CameraAnswers,
  acts: [operation: string, ...args: unknown[]][],
): { camera: Camera } & CameraControls {
  // Does nothing until a camera is opened, so unplugging before that is harmless.
  let lose = () => {};
  return {
    // Looks `lose` up when called; passing `lose` itself would hand out the empty function for
    // good.
    unplugCamera: () => lose(),
    camera: {
      async open({ side, withSound }, onLost) {
        // Thrown before the note, so a refused opening leaves no trace in `acts`.
        if (answers.camera) throw new CameraError(answers.camera);
        acts.push(["camera", side]);
        lose = onLost;
        return {
          facesPerson: side === "front",
          hasTorch: side === "back",
          hasSound: withSound,
          canFlip: true,
          mostZoom: 1,
          showIn() {},
          setTorch: async (isOn) => void acts.push(["torch", isOn]),
          async setZoom() {},
          takePhoto: async () => new Blob(["photo"]),
          record() {
            acts.push(["recording", "on"]);
            return {
              elapsedMs: () => answers.recordedMs ?? 0,
              async stop() {
                acts.push(["recording", "off"]);
                return new Blob(["clip"]);
              },
            };
          },
          close: () => void acts.push(["camera", "off"]),
        };
      },
    },
  };
}

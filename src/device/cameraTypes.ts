import type { Recording } from "./audioTypes";

export type CameraSide = "front" | "back";
export type FlashMode = "off" | "on" | "auto";

export interface PhotoWish {
  flash: FlashMode;
  /** Width by height: the photo's middle is cut to it, so that it shows what the screen showed. */
  shape: number;
}

/** A camera that is on. Its light stays on until `close`. */
export interface LiveCamera {
  /** The camera looks at the person, who expects a mirror. Photos and videos aren't mirrored. */
  readonly facesPerson: boolean;
  readonly hasTorch: boolean;
  /** The microphone is on too. */
  readonly hasSound: boolean;
  /** There is another to change to. */
  readonly canFlip: boolean;
  /** The strongest zoom; 1 where the camera has none. */
  readonly mostZoom: number;
  /** Puts the live picture into the element, as a `video`. */
  showIn(place: HTMLElement): void;
  setTorch(isOn: boolean): Promise<void>;
  setZoom(factor: number): Promise<void>;
  /** An upright JPEG without notes of time and place. */
  takePhoto(wish: PhotoWish): Promise<Blob>;
  /** The camera stays on when it stops. */
  record(): Recording;
  close(): void;
}

export interface CameraRequest {
  side: CameraSide;
  withSound: boolean;
  /** Pixels of the picture's short side, as nearly as the camera can. */
  shortSide: number;
  /** The camera that was just closed. Used to change sides when no camera says which way it looks. */
  instead?: LiveCamera | undefined;
}

export interface Camera {
  /**
   * Resolves with the first picture, or rejects with a `CameraError`. Without a microphone there is
   * no sound. `onLost` tells that the camera was taken away.
   */
  open(request: CameraRequest, onLost: () => void): Promise<LiveCamera>;
}

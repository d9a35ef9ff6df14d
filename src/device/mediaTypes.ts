export interface PickRequest {
  /** Media types and file endings. A picker may let others through. */
  accept: readonly string[];
  multiple?: boolean;
  /** Opens the phone's camera, where it has one. */
  fromCamera?: boolean;
}

export interface Pickers {
  /** Call it from a tap. None when the person cancels. Nothing is copied to the app's folders. */
  choose(request: PickRequest): Promise<File[]>;
}

export interface PixelSize {
  width: number;
  height: number;
}

export interface Picture extends PixelSize {
  path: string;
  /** Bytes. */
  size: number;
}

/** An upright JPEG in memory, without the camera's notes of time and place. */
export interface ScaledPicture extends PixelSize {
  file: Blob;
}

/** In shares of the upright picture's sides, from 0 to 1. */
export interface CropRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface ResizeOptions extends PixelSize {
  /** JPEG quality from 0 to 100. */
  quality: number;
  /**
   * "contain" fits the whole picture in, and "cover" cuts its middle to the shape. "legible" is
   * "contain", but a long picture, whose words would blur, may reach beyond a box of as many pixels.
   * Never enlarges.
   */
  fit?: "contain" | "cover" | "legible";
  /** Only this part counts as the picture. */
  cropRect?: CropRect;
}

/**
 * Pictures are scaled in a worker, one at a time. What isn't one, or has more than `MOST_PIXELS`, is an
 * `UnreadableMediaError`.
 */
export interface Pictures {
  /** Call it while somebody chooses a picture: the worker that scales pictures takes a while to start. */
  getReady(): void;
  /** By its header, so it is safe for any file. */
  measure(picture: string | Blob): Promise<PixelSize>;
  scale(file: Blob, options: ResizeOptions, signal?: AbortSignal): Promise<ScaledPicture>;
  /** Like `scale`, from file to file. The result lies in the cache; the caller moves or removes it. */
  createResizedImage(path: string, options: ResizeOptions): Promise<Picture>;
}

/** Width and height are those of the upright picture. */
export interface VideoFacts extends PixelSize {
  /** Bytes. */
  size: number;
  /** Milliseconds. */
  duration: number;
  /** Many phones record it, and not every browser plays it. */
  isHevc?: boolean;
}

export interface CompressionPlan {
  /** Pixels of the long side. */
  maxSize: number;
  bitrate: number;
}

export interface VideoJob {
  /** From 0 to 1. */
  onProgress?(share: number): void;
  signal?: AbortSignal;
}

/**
 * Writes MP4s with the source's picture and sound, and none of its notes of time and place. If
 * picture or sound would be lost, it writes nothing and rejects with an `UnreadableMediaError`.
 */
export interface Videos {
  /** Read from the container, so also of a video that this browser can't play. */
  getVideoMetaData(video: string | Blob): Promise<VideoFacts>;
  /** Of what this phone has just recorded. No decoder has to come over the line for that. */
  describeClip(clip: Blob): Promise<VideoFacts>;
  /** A JPEG in the cache; the caller moves or removes it. `undefined` if it can't be played here. */
  getVideoThumbnail(path: string): Promise<Picture | undefined>;
  compressVideo(from: string, to: string, plan: CompressionPlan, job?: VideoJob): Promise<void>;
  /** Cuts the middle of the picture to a square with sides of `side` pixels. */
  cropToSquare(video: Blob, side: number, job?: VideoJob): Promise<Blob>;
  /** Copies picture and sound as they are, which needs no decoder. */
  remuxVideo(from: string, to: string, job?: VideoJob): Promise<void>;
}

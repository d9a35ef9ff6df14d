import type { CropRect, PixelSize, ResizeOptions, ScaledPicture } from "../../types";

const WHOLE: CropRect = { x: 0, y: 0, width: 1, height: 1 };

/** Beyond any screen's or camera's shape: a scrolled screenshot, or a panorama. */
const LONG = 2.5;
/** At most this many times the box's length: a canvas has a largest size. */
const LONGEST = 4;

function factorFor(picture: PixelSize, { width, height, fit }: ResizeOptions): number {
  const factors = [width / picture.width, height / picture.height];
  const [fitting, filling] = [Math.min(...factors), Math.max(...factors)];
  if (fit === "cover") return filling;
  if (fit !== "legible" || filling < LONG * fitting) return fitting;
  // A little less than the box's pixels, since both sides are rounded.
  return Math.min(Math.sqrt(0.99 * fitting * filling), LONGEST * fitting);
}

/** The size of the result, and the factor by which the picture shrinks into it. */
function fitted(picture: PixelSize, options: ResizeOptions) {
  const { width, height, fit } = options;
  const wanted = factorFor(picture, options);
  const scale = Math.min(1, wanted);
  const side = (own: number, asked: number) =>
    Math.max(1, Math.round((fit === "cover" ? asked / wanted : own) * scale));
  return { scale, width: side(picture.width, width), height: side(picture.height, height) };
}

function partOf(size: PixelSize, { cropRect = WHOLE }: ResizeOptions): PixelSize {
  return { width: cropRect.width * size.width, height: cropRect.height * size.height };
}

/** The factor by which a picture of this size is drawn smaller, 1 at most. */
export function shrinkageOf(size: PixelSize, options: ResizeOptions): number {
  return fitted(partOf(size, options), options).scale;
}

/** Only pixels pass through a canvas, so nothing that the camera noted survives it. */
export async function drawAsJpeg(
  source: CanvasImageSource,
  size: PixelSize,
  options: ResizeOptions,
): Promise<ScaledPicture> {
  const rect = options.cropRect ?? WHOLE;
  const part = partOf(size, options);
  const { width, height, scale } = fitted(part, options);
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d");
  if (!context) throw new Error("The browser can't draw the picture.");
  // JPEG would turn what is transparent black.
  context.fillStyle = "white";
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = "high";
  const cutWidth = Math.min(part.width, width / scale);
  const cutHeight = Math.min(part.height, height / scale);
  const left = rect.x * size.width + (part.width - cutWidth) / 2;
  const top = rect.y * size.height + (part.height - cutHeight) / 2;
  context.drawImage(source, left, top, cutWidth, cutHeight, 0, 0, width, height);
  const file = await canvas.convertToBlob({ type: "image/jpeg", quality: options.quality / 100 });
  return { file, width, height };
}

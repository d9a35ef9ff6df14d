/*
 * Lets somebody pick or take a picture, measures stored ones and makes smaller JPEG copies. A
 * picked file is kept byte for byte and decoded only for its size, while a copy goes through
 * `fitted` and `draw`. Both end in `keep`, which writes them to the cache folder.
 */
import { freshName } from "../../shared/links";
import type { Files, Picture, Pictures, ResizeOptions } from "../../types";

interface Size {
  width: number;
  height: number;
}

function chooseFile(source: "library" | "camera"): Promise<File | undefined> {
  const input = document.createElement("input");
  Object.assign(input, { type: "file", accept: "image/*", hidden: true });
  if (source === "camera") input.setAttribute("capture", "user");
  // Some phones drop an input that is not in the page while their picker is open.
  document.body.append(input);
  return new Promise<File | undefined>((resolve) => {
    // After a cancel the list of files is empty, so `pickImage` gives undefined.
    input.onchange = input.oncancel = () => resolve(input.files?.[0]);
    // Browsers open the picker only shortly after a tap and throw otherwise. Thrown in here, that
    // rejects the promise, and the input is still removed.
    input.showPicker();
  }).finally(() => input.remove());
}

/** The size of the result, and the factor by which the picture shrinks into it. */
function fitted(picture: Size, { width, height, fit }: ResizeOptions): Size & { scale: number } {
  const factors = [width / picture.width, height / picture.height];
  const wanted = fit === "cover" ? Math.max(...factors) : Math.min(...factors);
  // Nothing is enlarged. 4000×3000 asked for as 1000×1000 becomes 1000×1000 with "cover" (scale
  // 1/3), else 1000×750 (scale 1/4). A picture of 500×400 covers the same square as 400×400: the
  // shape asked for is kept, at scale 1.
  const scale = Math.min(1, wanted);
  // At least one pixel stays, as a canvas without height can't be turned into a file: 5000×2
  // fitted into 100×100 would round to a height of 0.
  const side = (own: number, asked: number) =>
    Math.max(1, Math.round((fit === "cover" ? asked / wanted : own) * scale));
  return { scale, width: side(picture.width, width), height: side(picture.height, height) };
}

function draw(bitmap: ImageBitmap, options: ResizeOptions): OffscreenCanvas {
  const { width, height, scale } = fitted(bitmap, options);
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d");
  if (!context) throw new Error("The browser can't draw the picture.");
  // JPEG would turn what is transparent black.
  context.fillStyle = "white";
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = "high";
  // The part to cut out, in the picture's own pixels and from its middle: for 4000×3000 as a
  // square of 1000 it is 3000×3000, from 500 on the left and 0 at the top.
  const [cutWidth, cutHeight] = [width / scale, height / scale];
  const [left, top] = [(bitmap.width - cutWidth) / 2, (bitmap.height - cutHeight) / 2];
  context.drawImage(bitmap, left, top, cutWidth, cutHeight, 0, 0, width, height);
  return canvas;
}

async function withBitmap<T>(content: Blob, use: (bitmap: ImageBitmap) => Promise<T>): Promise<T> {
  const bitmap = await createImageBitmap(content);
  // The bitmap's memory is freed once `use` has settled, so its result must not hold on to the
  // bitmap.
  return use(bitmap).finally(() => bitmap.close());
}

export function createPictures(files: Files): Pictures {
  async function keep(content: Blob, name: string, { width, height }: Size): Promise<Picture> {
    const path = `${files.folders.cache}/pictures/${freshName(name)}`;
    await files.write(path, content);
    return { path, size: content.size, width, height };
  }

  return {
    async pickImage(source) {
      const file = await chooseFile(source);
      return file && withBitmap(file, (bitmap) => keep(file, file.name, bitmap));
    },
    async measure(path) {
      const sizeOf = async ({ width, height }: Size) => ({ width, height });
      // Only content that can't be decoded gives undefined. A file that can't be read still
      // rejects.
      return withBitmap(await files.read(path), sizeOf).catch(() => undefined);
    },
    async createResizedImage(path, options) {
      // `draw` is wrapped in an async function so that an error in it becomes a rejection, and the
      // bitmap is closed all the same.
      const canvas = await withBitmap(await files.read(path), async (it) => draw(it, options));
      // The option is a percentage, and the canvas takes 0 to 1: 80 becomes 0.8.
      const quality = options.quality / 100;
      return keep(await canvas.convertToBlob({ type: "image/jpeg", quality }), ".jpg", canvas);
    },
  };
}

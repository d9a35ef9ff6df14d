/*
 * Turns a sticker into a JPEG on a white ground, with its size. An animated one is first drawn in
 * its resting pose and written out as SVG; from there both sorts take the same path through an
 * image and a canvas.
 */
import { openSticker, stickerFile } from "@/messaging/stickers/files";
import type { StickerRecord } from "@/wire/records/sticker";
import { isAnimated, loadPlayer, rest } from "./player";

/**
 * The length in pixels of the picture's longer side; smaller stickers are enlarged to it.
 */
const SIDE = 512;

async function drawAtRest(content: Blob): Promise<Blob> {
  const [lottie, text] = await Promise.all([loadPlayer(), content.text()]);
  const container = document.createElement("div");
  const animationData = JSON.parse(text);
  const animation = lottie.loadAnimation({
    container,
    renderer: "svg",
    loop: false,
    autoplay: false,
    animationData,
  });
  // Sets the pose before the drawing is read from the container, since the animation doesn't start
  // by itself.
  rest(animation);
  const drawing = container.querySelector("svg");
  // The drawing's own style is for its place in a page.
  drawing?.removeAttribute("style");
  const markup = drawing ? new XMLSerializer().serializeToString(drawing) : "";
  // Only after the markup has been taken, because destroying the animation empties its container.
  animation.destroy();
  return new Blob([markup], { type: "image/svg+xml" });
}

/** The sticker as a photo of it. */
export async function pictureOf(sticker: StickerRecord) {
  const content = await openSticker(stickerFile(sticker));
  const drawing = isAnimated(sticker.extenshion) ? await drawAtRest(content) : content;
  const image = new Image();
  image.src = URL.createObjectURL(drawing);
  try {
    // The natural size can be relied on only after this. A picture that can't be decoded rejects
    // here, and the `finally` still frees its address.
    await image.decode();
    // For 300 by 200 the scale is 512 / 300, about 1.707, which gives 512 by 341.
    const scale = SIDE / Math.max(image.naturalWidth, image.naturalHeight);
    const width = Math.round(image.naturalWidth * scale);
    const height = Math.round(image.naturalHeight * scale);
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext("2d");
    if (!context) throw new Error("The browser can't draw the sticker.");
    // JPEG would turn what is transparent black.
    context.fillStyle = "white";
    context.fillRect(0, 0, width, height);
    context.drawImage(image, 0, 0, width, height);
    return { file: await canvas.convertToBlob({ type: "image/jpeg" }), width, height };
  } finally {
    URL.revokeObjectURL(image.src);
  }
}

/** How large pictures and videos are in the list of messages. */
import { isSpecialNumber } from "@/core/helpers/people";
import { numberFrom } from "@/wire/fields";
import type { MessageRecord } from "@/wire/records/message";

export interface Size {
  width: number;
  height: number;
}

const MOST: Size = { width: 260, height: 300 };
const LEAST: Size = { width: 200, height: 120 };
const SQUARE: Size = { width: MOST.width, height: MOST.width };
const OFFICIAL_SCALE = 1.3;

const within = (value: number, side: keyof Size) =>
  Math.round(Math.min(Math.max(value, LEAST[side]), MOST[side]));

/** Keeps the shape as far as the limits allow; a panorama or a long screenshot is cropped. */
export function fitPicture({ width, height }: Size): Size {
  return {
    width: within((MOST.height * width) / height, "width"),
    height: within((MOST.width * height) / width, "height"),
  };
}

/** The size by the sender's word, so possibly nonsense; else as this phone once measured it. */
export function knownSizeOf({ imageMetaData }: MessageRecord): Size | undefined {
  const { width, height, smallWidth, smallHeight } = imageMetaData;
  return [
    { width: numberFrom(width), height: numberFrom(height) },
    { width: smallWidth ?? 0, height: smallHeight ?? 0 },
  ].find((size) => Object.values(size).every((side) => side > 0 && Number.isFinite(side)));
}

/** The place that a picture or a video holds in the list, before and after it has come. */
export function boxOf(message: MessageRecord): Size {
  const { width, height } = fitPicture(knownSizeOf(message) ?? SQUARE);
  const scale = isSpecialNumber(message.user) ? OFFICIAL_SCALE : 1;
  return { width: width * scale, height: height * scale };
}

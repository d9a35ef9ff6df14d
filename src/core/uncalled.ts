/** Nothing in the app calls these. They are part of what this room offers. */

import { device } from "@/device";
import { utf8ToBytes } from "@/wire/bytes";
import { listFrom, parseJson } from "@/wire/json";
import { currentUserNumber } from "./account";
import { corvelService } from "./corvel";
import { admits } from "./corvel/featureAccess";
import { changeLogFile } from "./debugLog";
import { globalState } from "./globalState";
import { getFileExtension, MEGABYTE } from "./helpers/files";
import { isListed } from "./helpers/lists";
import type { MaybeNumber } from "./helpers/people";
import { lettersOf } from "./helpers/text";
import { deleteFromFolder } from "./media/mediaFiles";
import { obtain } from "./permissions";
import { toHexColor } from "./theme/friendColors";
import { height, scale } from "./theme/scale";
import type { ColorPair } from "./theme/themeName";

/** Whether this account's media transfers are restricted, by its number or by its country. */
export function isAwsRestricted(): boolean {
  const { userNumber, countryCode } = corvelService.get();
  if (!userNumber) return false;
  return (
    isListed(globalState.specialAccessAwsRestriction, userNumber) ||
    admits(globalState.specialAccessAwsCountryRestriction, countryCode?.toLowerCase() ?? "")
  );
}

export const checkIfNotChinese = (): boolean => true;

export const checkGroupCallAcess = (): boolean => false;

const TRIMMED_SIZE = 5 * MEGABYTE;

/** Drops lines from the front, in place, until the rest fit into `maxBytes` joined by line feeds. */
export function trimFileContent(lines: string[], maxBytes: number): void {
  let size = -1;
  const lastDropped = lines.findLastIndex((line) => {
    size += utf8ToBytes(line).length + 1;
    return size > maxBytes;
  });
  lines.splice(0, lastDropped + 1);
}

/** Cuts the account's text file down to its newest lines once it has outgrown the limit. */
export function checkAndTrimLogFile(limitInMegabytes = 10): Promise<void> {
  return changeLogFile(`${currentUserNumber()}.txt`, async (path) => {
    const file = await device.files.stat(path);
    if (!file || file.size <= limitInMegabytes * MEGABYTE) return;
    const lines = (await device.files.readText(path)).split("\n");
    trimFileContent(lines, TRIMMED_SIZE);
    await device.files.write(path, lines.join("\n"));
  });
}

export const handleStoragePermission = () => obtain("storage");

/** Puts work off until the frame that is being prepared has been drawn. */
export function runAfterInteractions(callback: () => void): void {
  requestAnimationFrame(() => setTimeout(callback, 0));
}

function componentsOf(color: string): number[] {
  if (color.startsWith("rgb")) return (color.match(/\d+/g) ?? []).map(Number);
  if (!color.startsWith("#")) throw new Error("Invalid color format. Use hex or RGB format.");
  const digits = color.length === 4 ? color.slice(1).replace(/./g, "$&$&") : color.slice(1);
  if (digits.length !== 6) return [];
  return [0, 2, 4].map((start) => Number.parseInt(digits.slice(start, start + 2), 16));
}

export function isColorLightOrDark(color: string): "light" | "dark" {
  const [red = Number.NaN, green = Number.NaN, blue = Number.NaN] = componentsOf(color);
  return (299 * red + 587 * green + 114 * blue) / 1000 > 127.5 ? "light" : "dark";
}

const BLACK = /^(?:#000|#000000|rgba?\(\s*0\s*,\s*0\s*,\s*0\s*(?:,\s*(?:[01]|0?\.\d+)\s*)?\))$/i;

export function isBlackColor(color: unknown): boolean {
  return typeof color === "string" && BLACK.test(color.trim());
}

/** `alpha` runs from 0 to 1. */
export function addAlphaToHex(hex: string, alpha: number): string {
  const opacity = Math.round(alpha * 255)
    .toString(16)
    .padStart(2, "0");
  return `#${hex.replace(/^#/, "")}${opacity}`;
}

const OFFICE = "application/vnd.openxmlformats-officedocument";

const MIME_TYPES = new Map([
  [".pdf", "application/pdf"],
  [".doc", "application/msword"],
  [".docx", `${OFFICE}.wordprocessingml.document`],
  [".xls", "application/vnd.ms-excel"],
  [".xlsx", `${OFFICE}.spreadsheetml.sheet`],
  [".ppt", "application/vnd.ms-powerpoint"],
  [".pptx", `${OFFICE}.presentationml.presentation`],
  [".txt", "text/plain"],
  [".jpg", "image/jpeg"],
  [".jpeg", "image/jpeg"],
  [".png", "image/png"],
]);

export function getMimeType(fileName: string): string {
  return MIME_TYPES.get(getFileExtension(fileName).toLowerCase()) ?? "*/*";
}

/** An object as it is, JSON text decoded (but for true, false and null), else the fallback. */
export function safeJSONParse(value: unknown, fallback: unknown = null): unknown {
  if (typeof value === "object" && value !== null) return value;
  if (typeof value !== "string" || !/^\s*[{["\-\d]/.test(value)) return fallback;
  return parseJson(value) ?? fallback;
}

export function parseContent(value: unknown): unknown {
  if (!value) return null;
  return typeof value === "string" ? (parseJson(value) ?? null) : value;
}

export interface AsyncLoop {
  /** Starts the next step, or ends the loop after the last. */
  next(): void;
  /** The number of the current step, from 0. */
  iteration(): number;
  break(): void;
}

/** A loop whose body says when the next step may start, for steps that end in a callback. */
export function asyncLoop(
  count: number,
  body: (loop: AsyncLoop) => void,
  done?: (outcome: "finish" | "break") => void,
): AsyncLoop {
  let started = 0;
  let hasEnded = false;
  const end = (outcome: "finish" | "break") => {
    if (hasEnded) return;
    hasEnded = true;
    done?.(outcome);
  };
  const loop: AsyncLoop = {
    next() {
      if (hasEnded || started >= count) return end("finish");
      started++;
      body(loop);
    },
    iteration: () => started - 1,
    break: () => end("break"),
  };
  loop.next();
  return loop;
}

/** A bottom inset above this is a bar of buttons; below it, the handle for gestures. */
const GESTURE_HANDLE_LIMIT = 35;

const BASE_WINDOW_WIDTH = 320;

export function useNavigationBarHeight(): number {
  const { bottom } = globalState.defaultInsets;
  return bottom > GESTURE_HANDLE_LIMIT ? bottom : 0;
}

export function useIsGestureNavigation(): boolean {
  return globalState.defaultInsets.bottom < GESTURE_HANDLE_LIMIT;
}

/** A font size that grows with the window's width. */
export function normalizeFont(size: number): number {
  const { width, pixelRatio } = device.display.getWindowSize();
  const inDevicePixels = Math.round((size * width * pixelRatio) / BASE_WINDOW_WIDTH);
  return Math.round(inDevicePixels / pixelRatio) - 2;
}

export function getProfilePictureKey(): string {
  return `PROFILE_${currentUserNumber()}`;
}

export function isGroupCreator(
  group: { creator?: string } | null | undefined,
  userNumber: MaybeNumber,
): boolean {
  return Boolean(userNumber) && group?.creator === userNumber;
}

export function isSingleAdmin(admins: unknown): boolean {
  return listFrom(admins).length === 1;
}

export function isBase64(value: unknown): value is string {
  return typeof value === "string" && value.length % 4 === 0 && /^[A-Za-z\d+/]+={0,2}$/.test(value);
}

/** Cuts between letters, never through one. */
export function convertStringToMax(text: string | null | undefined, maxLength = 50): string {
  return lettersOf(text ?? "")
    .slice(0, maxLength)
    .join("");
}

export function isValidNumber(value: unknown): boolean {
  if (typeof value === "number") return Number.isFinite(value);
  return typeof value === "string" && value.trim() !== "" && Number.isFinite(Number(value));
}

export function deleteStickerFromDirectorybyName(sticker: {
  stickerName: string;
  extenshion: string;
}): Promise<void> {
  return deleteFromFolder(globalState.stickersDirectory, sticker.stickerName + sticker.extenshion);
}

const below = (bound: number) => Math.floor(Math.random() * bound);

/** Mode "light" gives the brighter ranges. */
export function generateRandomColorRGB(mode: string): { r: number; g: number; b: number } {
  const lift = mode === "light" ? 40 : 0;
  const channel = (bound: number) => below(100) + below(bound + lift);
  return { r: channel(10), g: channel(30), b: channel(50) };
}

/** Each text ends in a blank, as the stored ones do. */
export function generateRandomBackgroundColor(): ColorPair {
  const color = (mode: string) => {
    const { r, g, b } = generateRandomColorRGB(mode);
    return `${toHexColor([r, g, b])} `;
  };
  return { light: color("dark"), dark: color("light") };
}

/** The window height that sizes are given for. */
const BASE_HEIGHT = 812;

export const verticalScale = (size: number): number => (height / BASE_HEIGHT) * size;

export function moderateScale(size: number, factor = 0.5): number {
  return size + (scale(size) - size) * factor;
}

export function moderateScaleVertical(size: number, factor = 0.5): number {
  return size + (verticalScale(size) - size) * factor;
}

export function textScale(percent: number): number {
  const now = device.display.getWindowSize();
  const share = now.height / now.width > 1.8 ? 0.126 : 0.15;
  return Math.round((percent * now.height * share) / 100);
}

/**
 * Decides when the window asks not to be captured. No browser can grant that: all the device does
 * with the wish is to blank the window while it is hidden, so nothing may be shown as protected.
 */
import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { isListed } from "@/core/helpers/lists";
import { isSpecialNumber } from "@/core/helpers/people";
import { device } from "@/device";

/** The window has one switch, which is on while either of these is. */
const wishes = { secure: false, prevented: false };
let lastRequested = true;
/** The server has listed this account among those without protection. */
let isLifted = false;
/** What waits for the end of the call; undefined outside calls. */
let deferred: (() => void)[] | undefined;
let stopListening: (() => void) | undefined;

function wish(change: Partial<typeof wishes>): void {
  Object.assign(wishes, change);
  device.screen.disableScreenShot(wishes.secure || wishes.prevented);
}

function afterCall(action: () => void): void {
  if (deferred) deferred.push(action);
  else action();
}

export function isCaptureExempt(): boolean {
  const me = currentUserNumber();
  return isListed(globalState.specificNumbersAccess, me) || isSpecialNumber(me, true);
}

/**
 * The window then stays secure even when a screen asks for the opposite. Choosing whom to protect
 * against doesn't end that: here it takes nothing from anybody, and covers the hidden window.
 */
function isForcedSecure(): boolean {
  return !isCaptureExempt() && !isLifted;
}

function request(isSecure: boolean): void {
  const secure = isSecure || isForcedSecure();
  if (isCaptureExempt()) wish({ secure: false });
  else afterCall(() => wish({ secure }));
}

function listen(): void {
  stopListening ??= device.screen.onScreenshotTaken(() =>
    emitLocalEvent(EListners.ScreenshotTaken),
  );
}

export function setAndroidScreenSecure(isSecure: boolean, fromServerList = false): void {
  if (fromServerList) isLifted = !isSecure;
  lastRequested = isSecure;
  request(isSecure);
}

/** For as long as something is shown. The result goes back to what was asked for before. */
export function holdScreenSecure(): () => void {
  request(true);
  return () => request(lastRequested);
}

export function startAndroidScreenshotListener(block = false): void {
  lastRequested = block || isForcedSecure();
  listen();
  // Repeated after a call, in case a request to stop still waits for the call's end.
  afterCall(listen);
  request(block);
}

export function stopAndroidScreenshotListener(): void {
  lastRequested = false;
  afterCall(() => {
    stopListening?.();
    stopListening = undefined;
  });
  request(false);
}

/** After the server's list of who may choose has changed. */
export function applyAndroidScreenShotBlockAccess(): void {
  if (isForcedSecure()) request(true);
}

export function lockCaptureForCall(): void {
  if (isCaptureExempt()) return;
  const secure = lastRequested || isForcedSecure();
  deferred ??= [() => wish({ secure })];
  wish({ secure: true });
}

export function unlockCaptureAfterCall(): void {
  const actions = deferred ?? [];
  deferred = undefined;
  for (const action of actions) action();
}

export const CaptureProtection = {
  prevent(): void {
    if (!isCaptureExempt()) afterCall(() => wish({ prevented: true }));
  },
  allow: (): void => afterCall(() => wish({ prevented: false })),
  /** The system never tells a page of a recording. */
  isScreenRecording: (): boolean => false,
  requestPermission: (): boolean => false,
  hasListener: (): boolean => stopListening !== undefined,
  protectionStatus() {
    const { status } = device.screen.captureProtection();
    return { record: status, appSwitcher: status, screenshot: status };
  },
};

/*
 * Checks and requests the device's permissions, and explains a refusal with an alert that can lead
 * on to directions. The requests go through `whileAway`, which ties the exemption from the app's
 * lock to the open prompt. A call builds on `obtain`, which looks before it asks, while lists of
 * names are worked through without stopping at a refusal.
 */
import { device, type PermissionAnswer, type PermissionName } from "@/device";
import { alertService } from "./alerts";
import { whileAway } from "./state/away";
import { type TextKey, translateText } from "./texts";

type Answers<Name extends PermissionName> = Partial<Record<Name, PermissionAnswer>>;

const request = (name: PermissionName) =>
  whileAway("prompt", () => device.permissions.request(name));

/**
 * With `checkOnly`, no prompt opens and whatever isn't granted yet is "ERROR". A rejected check or
 * request isn't turned into "ERROR" but reaches the caller.
 */
export async function obtain(name: PermissionName, checkOnly = false): Promise<"OK" | "ERROR"> {
  if ((await device.permissions.check(name)) === "granted") return "OK";
  return !checkOnly && (await request(name)) === "granted" ? "OK" : "ERROR";
}

async function answersTo<Name extends PermissionName>(
  names: readonly Name[],
  ask: (name: Name) => Promise<PermissionAnswer>,
): Promise<Answers<Name>> {
  const answers: Answers<Name> = {};
  // One at a time, so that a prompt is answered before the next one opens. A rejection ends the
  // loop, and the answers so far don't reach the caller.
  for (const name of names) answers[name] = await ask(name);
  return answers;
}

export function checkPermissions<Name extends PermissionName>(
  names: readonly Name[],
): Promise<Answers<Name>> {
  return answersTo(names, (name) => device.permissions.check(name));
}

/**
 * Unlike `obtain`, this requests each name without checking first whether it is granted.
 */
export function takePermissions<Name extends PermissionName>(
  names: readonly Name[],
): Promise<Answers<Name>> {
  return answersTo(names, request);
}

export const cameraPermission = (checkOnly = false) => obtain("camera", checkOnly);
export const MicroPhonePermissions = () => obtain("microphone");

/** A page can't open the settings, so it tells the way there. An installed app shows no address. */
export function openSettings(): void {
  const isApp = device.lastingStorage.isInstalled();
  const way = isApp ? "HOW_TO_CHANGE_APP_PERMISSIONS" : "HOW_TO_CHANGE_PERMISSIONS";
  alertService.show(translateText(way));
}

/** Says what the permission is needed for, and offers the way to give it. */
export async function explainRefusal(reason: TextKey): Promise<void> {
  const wantsSettings = await alertService.ask({
    title: "Yarvo",
    message: translateText(reason),
    confirmText: translateText("GO_TO_SETTINGS"),
  });
  if (wantsSettings) openSettings();
}

/**
 * After a refusal, false comes only once the explaining alert has been answered.
 */
async function obtainOrExplain(name: PermissionName, reason: TextKey): Promise<boolean> {
  if ((await obtain(name)) === "OK") return true;
  await explainRefusal(reason);
  return false;
}

/** Obtains what a call needs, the camera first, and stops at the first refusal. */
export async function handleCallPermissions(isAudio: boolean): Promise<"ok" | "error"> {
  // For an audio call the camera is not even checked.
  if (!isAudio && !(await obtainOrExplain("camera", "CAMERA_PERMISSION_CALL"))) return "error";
  return (await obtainOrExplain("microphone", "MICROPHONE_PERMISSION_CALL")) ? "ok" : "error";
}

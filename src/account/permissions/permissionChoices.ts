import type { PermissionName } from "@/device";

const LISTED = ["camera", "microphone", "storage", "notifications"] as const;
export type Listed = (typeof LISTED)[number];

/** Leaving one of these off earns the notice; notifications may be left off in silence. */
const ESSENTIAL: readonly Listed[] = ["camera", "microphone", "storage"];

export interface PermissionChoices {
  shown: readonly Listed[];
  switchedOff: readonly Listed[];
  /** The person was told what goes without them, so the next press goes on in any case. */
  isWarned: boolean;
}

export function firstChoices(missing: readonly PermissionName[]): PermissionChoices {
  const shown = LISTED.filter((name) => missing.includes(name));
  return { shown, switchedOff: shown, isWarned: false };
}

export function needsWarning({ isWarned, switchedOff }: PermissionChoices): boolean {
  return !isWarned && switchedOff.some((name) => ESSENTIAL.includes(name));
}

/** Of the essential ones only `lacking` stay on the page, switched off. */
export function warnedOf(
  choices: PermissionChoices,
  lacking: readonly Listed[],
): PermissionChoices {
  const narrowed = (before: readonly Listed[]) =>
    LISTED.filter((name) => (ESSENTIAL.includes(name) ? lacking : before).includes(name));
  return {
    shown: narrowed(choices.shown),
    switchedOff: narrowed(choices.switchedOff),
    isWarned: true,
  };
}

export function switched(choices: PermissionChoices, name: Listed, isOn: boolean) {
  const others = choices.switchedOff.filter((other) => other !== name);
  return { ...choices, switchedOff: isOn ? others : [...others, name] };
}

/** A browser has no question about files: picking one is the permission. */
export function toAskFor({ switchedOff }: PermissionChoices): Listed[] {
  return LISTED.filter((name) => name !== "storage" && !switchedOff.includes(name));
}

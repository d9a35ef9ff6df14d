import { apiService } from "@/api";
import type { MaintenanceNotice } from "@/api/endpoints/service";
import { RefusalError } from "@/api/errors";
import { currentUserNumber } from "@/core/account";
import { logFailure, tolerate } from "@/core/debugLog";
import { askModal } from "@/core/modals";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { isPossibleTime, setClock } from "@/core/time/serverClock";
import { enumeration, isMemberOf, type ValueOf } from "@/wire/enumeration";
import { ExpectedError } from "@/wire/expected";
import { twoDigits } from "../texts/formats";

export const EMaintenanceCodes = enumeration(
  "MAINTENANCE_GLOBAL",
  "MAINTENANCE_RESTRICTED",
  "MAINTENANCE_AVAILABLEFOR",
  "MAINTENANCE_OFF",
);

export const EMaintenanceTypes = enumeration("ARRIVING", "ARRIVED", "COMPLETED");
export type EMaintenanceTypes = ValueOf<typeof EMaintenanceTypes>;

/** The time left until the start, or while it runs until the end. */
export interface MaintenanceData {
  mntType: EMaintenanceTypes;
  hours: string;
  minutes: string;
  seconds: string;
  /** How long the maintenance will last; only given before the start. */
  mntHowLongHours?: string;
  mntHowLongMinutes?: string;
  mntHowLongSeconds?: string;
}

const MINUTE_MS = 60_000;
const REMINDER_MS = 10 * MINUTE_MS;
const { MAINTENENCE_ARRIVAL_SHOWED_ONCE: ONCE, MAINTENENCE_ARRIVAL_SHOWED_TWICE: TWICE } = prefs;

function span(ms: number) {
  const seconds = ms / 1000;
  return {
    hours: twoDigits(seconds / 3600),
    minutes: twoDigits((seconds / 60) % 60),
    seconds: twoDigits(seconds % 60),
  };
}

export function validateMaintenanceTime(lengthInMinutes: number, start: number): MaintenanceData {
  const now = getAccurateTime();
  const length = lengthInMinutes * MINUTE_MS;
  if (start + length <= now) return { mntType: EMaintenanceTypes.COMPLETED, ...span(0) };
  if (start <= now) return { mntType: EMaintenanceTypes.ARRIVED, ...span(start + length - now) };
  const { hours, minutes, seconds } = span(length);
  return {
    mntType: EMaintenanceTypes.ARRIVING,
    ...span(start - now),
    mntHowLongHours: hours,
    mntHowLongMinutes: minutes,
    mntHowLongSeconds: seconds,
  };
}

function forgetAnnouncements(): void {
  ONCE.remove();
  TWICE.remove();
}

/**
 * A maintenance is announced when first heard of and in its last ten minutes; while it runs, the
 * notice shows at every check.
 */
export function maintenaceModalModerator(mntData: MaintenanceData, start: number): void {
  if (mntData.mntType === EMaintenanceTypes.ARRIVING) {
    const isImminent = start - getAccurateTime() < REMINDER_MS;
    const isReminderDue = isImminent && !TWICE.get();
    if (ONCE.get() && !isReminderDue) return;
    ONCE.set(true);
    if (isImminent) TWICE.set(true);
  } else {
    forgetAnnouncements();
  }
  void askModal("MaintenanceModal", "closeCallback", { mntData });
}

function concernsMe({ statusCode, accessKey }: MaintenanceNotice): boolean {
  if (statusCode === EMaintenanceCodes.MAINTENANCE_GLOBAL) return true;
  if (!accessKey) return false;
  const isNamed = accessKey.includes(currentUserNumber());
  return statusCode === EMaintenanceCodes.MAINTENANCE_RESTRICTED ? isNamed : !isNamed;
}

export function followMaintenanceNotice(notice: MaintenanceNotice): void {
  const { statusCode } = notice;
  // Without this, somebody who wasn't there at the end of the last maintenance would hear nothing of the next.
  if (statusCode === EMaintenanceCodes.MAINTENANCE_OFF) forgetAnnouncements();
  if (!isMemberOf(EMaintenanceCodes, statusCode) || statusCode === "MAINTENANCE_OFF") return;
  const start = Number.parseInt(String(notice.time), 10);
  const length = Number.parseFloat(String(notice.mentainanceFor));
  if (Number.isNaN(start + length)) return;

  const mntData = validateMaintenanceTime(length, start);
  if (mntData.mntType === EMaintenanceTypes.COMPLETED) forgetAnnouncements();
  else if (concernsMe(notice)) maintenaceModalModerator(mntData, start);
}

async function askForNotice(): Promise<MaintenanceNotice> {
  const askedAt = Date.now();
  const reply = await apiService.getNewMaintenanceStatus();
  if (reply.status === "error") throw new RefusalError(reply.data);
  if (reply.data.serverTime) setClock(reply.data.serverTime, askedAt);
  return reply.data;
}

/** Sets the clock by the server's, and rejects when the answer has no time. Works while nobody is signed in. */
export async function checkClock(): Promise<void> {
  const { serverTime = 0 } = await askForNotice();
  if (!isPossibleTime(serverTime)) throw new ExpectedError("The server doesn't know the time");
}

/**
 * Sets the clock by the server's, and resolves with whether that has told the time. To be asked before an erasure for
 * age reaches beyond this phone: whoever has found it may have set its clock ahead. Never rejects.
 */
export function isTimeCertain(): Promise<boolean> {
  const isTold = checkClock().then(() => true);
  return tolerate("Asking the time", isTold, false);
}

/** Never rejects: without an answer there is nothing to announce. */
export async function getMaintenanceStatus(): Promise<void> {
  try {
    followMaintenanceNotice(await askForNotice());
  } catch (error) {
    logFailure("Asking about maintenance", error);
  }
}

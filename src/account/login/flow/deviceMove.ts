import * as z from "zod/mini";
import { apiService } from "@/api";
import { alertFailure } from "@/api/tellFailure";
import { mayShowChats, whenChatsMayShow } from "@/core/appLock";
import { createReplyGuard, watchAccount } from "@/core/async/lateReplies";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { isSigningOut } from "@/services/session/signingOut";
import { isOn } from "@/wire/json";
import { checked } from "@/wire/socket/shapes";
import { askToErase } from "../../dialogs/askToErase";

/** Whoever is kept from signing in to the end may go on for days with the phone that he wanted erased. */
const STAYS_STORED_MS = 15 * 60_000;

const noteShape = z.object({
  deviceName: z.optional(z.string()),
  deviceUdid: z.string(),
  confirmLoginData: z.optional(z.object({ isDeleteData: z.optional(z.unknown()) })),
  storedAt: z.optional(z.number()),
});

/** The device that loses the account or, if it is a linked one, its chats. The server names it. */
export interface OtherDevice {
  deviceName: string;
  deviceUdid: string;
  isLinked?: boolean | undefined;
  /** It replaced a forgotten one, and opens the backup once it was entered there. */
  needsNewPin?: boolean | undefined;
}

/** A confirmed move, of which the other device has still to be told. */
export interface DeviceMove extends OtherDevice {
  isDeleteData: boolean;
  /** When its owner decided, if the backup had all that is there. 0 if that sign-in broke off. */
  storedAt?: number | undefined;
}

/** Whether the other device is to be erased because all was stored once, which may not be all by now. */
export const hasLapsed = ({ storedAt, isDeleteData }: DeviceMove): boolean =>
  isDeleteData && storedAt !== undefined && storedAt < getAccurateTime() - STAYS_STORED_MS;

export function rememberMove(
  userNumber: string,
  { deviceName, deviceUdid, isDeleteData, storedAt }: DeviceMove,
): void {
  const record = {
    confirmLoginData: { isDeleteData },
    previousDeviceToken: null,
    deviceName,
    deviceUdid,
    ...(storedAt !== undefined && { storedAt }),
  };
  prefs.PREV_DEVICE_DATA.of(userNumber).set(record);
  prefs.IS_LINKED_DEVICE.of(userNumber).remove();
}

export function forgetMove(userNumber: string): void {
  prefs.PREV_DEVICE_DATA.of(userNumber).remove();
}

/** A move of which the other device has not been told yet. */
export function untoldMove(userNumber: string): DeviceMove | undefined {
  const note = checked(noteShape, prefs.PREV_DEVICE_DATA.of(userNumber).get());
  if (!note) return undefined;
  const { deviceName = "", deviceUdid, confirmLoginData, storedAt } = note;
  const isDeleteData = isOn(confirmLoginData?.isDeleteData);
  return { deviceName, deviceUdid, isDeleteData, storedAt };
}

/**
 * The note stays until the server knows of the move, so a failure is made up for at the next start. So it does while the
 * other device keeps the chats that its owner wanted erased: gives the question that he has to be asked then.
 */
export async function reportMove(
  userNumber: string,
  move: DeviceMove,
): Promise<{ needsWords: boolean } | undefined> {
  const { data } = await apiService.nodeChangeDevice({
    userNumber,
    deviceUDID: move.deviceUdid,
    currentDeviceUDID: device.info.uniqueId,
    clearData: move.isDeleteData && !hasLapsed(move),
    isAllStored: move.storedAt !== undefined,
  });
  if (move.isDeleteData && data?.keepsChats) return data;
  forgetMove(userNumber);
  return undefined;
}

const questions = createReplyGuard();

/** For the first screen of an account that is in. An order to erase the other device may have lapsed on the way. */
export async function finishUntoldMove(userNumber: string): Promise<void> {
  const isSameAccount = watchAccount();
  const move = untoldMove(userNumber);
  const question = move && (await reportMove(userNumber, move));
  if (!question) return;
  let isSure = false;
  do {
    await whenChatsMayShow();
    // The screen may have opened twice, and the question have been answered since.
    const isOpen = untoldMove(userNumber)?.storedAt === move.storedAt;
    if (!isOpen || !isSameAccount()) return;
    const isLatest = questions.begin();
    isSure = await askToErase({ ...question, isOverdue: true });
    // Nobody has answered a question that was asked anew, or that a sign-out has taken away.
    if (!isLatest() || isSigningOut()) return;
    // A lock answers with no, for whoever was asked.
  } while (!isSure && !mayShowChats());
  const order = { ...move, isDeleteData: isSure, storedAt: undefined };
  rememberMove(userNumber, order);
  try {
    await reportMove(userNumber, order);
  } catch (error) {
    // The next start gives the order. Until then, its owner mustn't count on it.
    if (isSure) alertFailure("Having the other device erased", error);
    else throw error;
  }
}

/*
 * Tells a sender whether his message arrived, through a control message whose content is the
 * creation time of the message it reports on.
 */
import { EMsgTypes } from "@/wire/enums";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { emitControlMessage } from "../send/control";
import { BANNER_TYPES } from "../send/envelope";

/** Notices, which show no mark on their sender's phone. */
const UNREPORTED: ReadonlySet<string> = new Set([
  ...BANNER_TYPES,
  EMsgTypes.screenRecording,
  EMsgTypes.screenShot,
]);

export function takesReport(type: string): boolean {
  return !UNREPORTED.has(type);
}

/**
 * Doesn't look at the reported message's type. `emitDeliveryMessage` asks `takesReport` first, so
 * other callers have to do that themselves.
 */
export function emitMessageDeliveryReport(to: string, created: string, hasFailed: boolean): void {
  const type = hasFailed ? EMsgTypes.messageNotDelivered : EMsgTypes.delivery;
  emitControlMessage({ to, type, content: created });
}

export function emitDeliveryMessage(
  { type, user, created }: Pick<WireMessage, "type" | "user" | "created">,
  hasFailed: boolean,
): void {
  if (takesReport(type)) emitMessageDeliveryReport(user, created, hasFailed);
}

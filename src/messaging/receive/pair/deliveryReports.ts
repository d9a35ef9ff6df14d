import { EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { emitControlMessage } from "../../outbox/control";

/** Notices show no mark on their sender's phone. */
export function takesReport(type: string): boolean {
  return !hasTrait(type, "unmarked", "capture");
}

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

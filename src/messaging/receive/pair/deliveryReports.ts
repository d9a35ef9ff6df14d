import { EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { emitControlMessage } from "../../outbox/control";

/** Notices show no mark on their sender's phone. */
function takesReport({ type }: Pick<WireMessage, "type">): boolean {
  return !hasTrait(type, "unmarked", "capture");
}

/** The server refuses reports that are too large. */
const MOST_IN_REPORT = 100;

function emitDeliveryReport(to: string, createds: readonly string[]): void {
  const [newest, ...others] = createds.toReversed();
  const cameWith = others.join(",");
  emitControlMessage({ to, type: EMsgTypes.delivery, content: newest ?? "", cameWith });
}

export function emitMessageDeliveryReport(to: string, created: string, hasFailed: boolean): void {
  if (hasFailed) emitControlMessage({ to, type: EMsgTypes.messageNotDelivered, content: created });
  else emitDeliveryReport(to, [created]);
}

export function emitDeliveryMessage(
  message: Pick<WireMessage, "type" | "user" | "created">,
  hasFailed: boolean,
): void {
  if (takesReport(message)) emitMessageDeliveryReport(message.user, message.created, hasFailed);
}

/** Every message is named: others between them may have been kept from this account. */
export function reportAll(author: string, messages: readonly WireMessage[]): void {
  const createds = messages
    .filter(takesReport)
    .map(({ created }) => created)
    .toSorted((one, other) => Number(one) - Number(other));
  for (let at = 0; at < createds.length; at += MOST_IN_REPORT) {
    emitDeliveryReport(author, createds.slice(at, at + MOST_IN_REPORT));
  }
}

import { socketService } from "@/transport";
import { EScoketEvents } from "@/wire/enums";
import { padNumber } from "@/wire/numbers";
import { createChatID } from "../friends/lookup";
import { type ControlFields, controlMessage } from "../telling/controlMessage";
import { controlEnvelope } from "./envelope";

/** Kept until the server has it, through a lost connection and a restart. */
export function emitControlMessage({ to, ...fields }: ControlFields & { to: string }): void {
  const message = controlMessage({ ...fields, chatId: fields.chatId ?? createChatID(to) });
  socketService.emitSocketEvent(EScoketEvents.chatConfig, controlEnvelope(padNumber(to), message));
}

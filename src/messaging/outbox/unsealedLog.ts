import { apiService } from "@/api";
import { inBackground } from "@/core/debugLog";
import { EClienLogTypes } from "@/wire/enums";
import type { OutgoingMessage } from "./envelope";

/** Tells the server's log which message, or whose files, could not be encrypted for a group. */
export function reportUnsealed(message: OutgoingMessage, account: string): void {
  const { created, type } = message;
  const text = `${created} group message with type ${type} Message encryption failed at ${account}`;
  const report = apiService.addClientLog(message, EClienLogTypes.MESSAGE_ENCRYPTION, text);
  inBackground("Reporting a message that can't be encrypted", report);
}

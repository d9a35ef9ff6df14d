import type { ECALLSTATES } from "@/wire/enums";
import { channel } from "../events";

/** Settings that changed while their screen may be open. */
export const settingsChannels = {
  chatPrivacySynced: channel<Partial<Record<string, ECALLSTATES>>>("chatPrivacySynced"),
  qrLinkSynced: channel<{ qrLink: string; qrLinkCreationTime?: string }>("qrLinkSynced"),
  purgeMessageEvent: channel<string>("purgeMessageEvent"),
  emitSelfDestruct: channel<{ durationId: string; durationSeconds: number } | "">(
    "emitSelfDestruct",
  ),
  rememberedAccountCountListner: channel("rememberedAccountCountListner"),
};

/*
 * Hands three service functions to the ports of the calls code, then installs the call engine's
 * loader, whose module is imported only when that loader runs.
 */
import { provideCallPorts } from "@/calls/ports";
import { callEngine } from "@/core/engines/calls";
import { processStoredCallLogs } from "@/services/callLogs/processStored";
import { askToBeAdded } from "@/services/contacts/addByNumber";
import { getFloatedAppVersion } from "@/services/server/versions";

export function wireCalls(): void {
  provideCallPorts({ processStoredCallLogs, askToBeAdded, getFloatedAppVersion });
  callEngine.install(async () => (await import("@/calls/engine")).engine);
}

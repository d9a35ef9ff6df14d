import type { Settings } from "@server/settings";
import type { TestServer } from "../network/server";
import { watchOutputs, wireWithoutScreen } from "../outputs";
import { openMessenger, openServer } from "./messenger";

export async function loadServices() {
  const { commonService } = await import("@/services");
  const { messagesService } = await import("@/messaging");
  const { setConcealing, setHeldUp } = await import("@/core/appLock");
  await wireWithoutScreen();
  return { commonService, messagesService, setConcealing, setHeldUp, ...(await watchOutputs()) };
}

/** A connected phone with its services, whose requests to the screens are noted. */
export const openServices = (server: TestServer, name: string) =>
  openMessenger(server, name, { load: loadServices });

/** A server for the running test, and one phone on it. */
export async function adaOnServer(overrides?: Partial<Settings>) {
  const server = await openServer(overrides);
  return { server, ada: await openServices(server, "Ada") };
}

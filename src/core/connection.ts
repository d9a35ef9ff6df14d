import { alertService } from "./alerts";
import { delay, withDeadline } from "./async/deadline";
import { corePorts, type PendingEvent } from "./corePorts";
import { inBackground } from "./debugLog";
import { isSocketConnected } from "./state/socket";
import { translateText } from "./texts";

const REPLAY_PAUSE_MS = 10;
const ACKNOWLEDGEMENT_DEADLINE_MS = 10_000;

/** For actions that can't be queued: says so to the person while there is no connection. */
export function requireSocketConnection(): boolean {
  if (isSocketConnected()) return true;
  alertService.show(translateText("REQUIRES_INTERNET_CONNECTION"));
  return false;
}

/** Keeps an event for the next connection. */
export function addPendingEvents(event: PendingEvent): void {
  inBackground("Storing a socket event", corePorts.db.addPendingsocketEvents(event));
}

/** Sends a stored event again. A mark that comes back as a number asks for no acknowledgement. */
export async function emitPendingEvent(
  data: unknown,
  eventName: string,
  hasCallback: unknown,
): Promise<void> {
  const { emitSocketEvent } = corePorts;
  if (!emitSocketEvent) throw new Error("There is no socket to send the event on");
  if (!hasCallback || typeof hasCallback === "number") {
    emitSocketEvent(eventName, data);
    return delay(REPLAY_PAUSE_MS);
  }
  const acknowledged = new Promise<void>((resolve) =>
    emitSocketEvent(eventName, data, () => resolve()),
  );
  return withDeadline(acknowledged, ACKNOWLEDGEMENT_DEADLINE_MS, `Acknowledging ${eventName}`);
}

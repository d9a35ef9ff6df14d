import { flushSync } from "react-dom";
import { device } from "@/device";
import { lateOverlays } from "./RootApp";

export async function loadDatabase(): Promise<void> {
  (await import("./wiring/database")).wireDatabase();
}

let loading: Promise<void> | undefined;

async function load(): Promise<void> {
  const [{ startEngines, overlays }] = await Promise.all([
    import("./engines"),
    // From here on anybody may ask for any of them.
    device.settings.whenComplete(),
  ]).catch((error: unknown) => {
    // The start that failed offers another try.
    loading = undefined;
    throw error;
  });
  startEngines();
  // Drawn at once: code that waits for the engines may ask for the lock next.
  flushSync(() => lateOverlays.set(overlays));
}

/** The socket, the message engine and the services: the start page needs none of them. */
export function loadEngines(): Promise<void> {
  loading ??= load();
  return loading;
}

import { createWatched } from "../../shared/listeners";
import type { AppState, AppStateSource, Network } from "../../types";

export function watchAppState(): AppStateSource {
  const read = (): AppState => (document.visibilityState === "hidden" ? "background" : "active");
  const { set, ...state } = createWatched(read());
  document.addEventListener("visibilitychange", () => set(read()));
  // Some browsers leave a page without hiding it first.
  addEventListener("pagehide", () => set("background"));
  addEventListener("pageshow", () => set(read()));
  return state;
}

const QUALITIES = { "slow-2g": "weak", "2g": "weak", "3g": "moderate" } as const;

/** Not every browser judges its line, and the compiler knows of none. */
function lineQuality(): ReturnType<Network["quality"]> {
  const connection: { effectiveType?: keyof typeof QUALITIES } | undefined = Reflect.get(
    navigator,
    "connection",
  );
  return (connection?.effectiveType && QUALITIES[connection.effectiveType]) ?? "ok";
}

export function watchNetwork(): Network {
  const { current, onChange, set } = createWatched(navigator.onLine);
  addEventListener("online", () => set(true));
  addEventListener("offline", () => set(false));
  return { isConnected: current, onChange, quality: () => (current() ? lineQuality() : "weak") };
}

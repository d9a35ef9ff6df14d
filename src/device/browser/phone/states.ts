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

export function watchNetwork(): Network {
  const { current, onChange, set } = createWatched(navigator.onLine);
  addEventListener("online", () => set(true));
  addEventListener("offline", () => set(false));
  return { isConnected: current, onChange };
}

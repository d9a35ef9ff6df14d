import { createListeners, createWatched } from "../../shared/listeners";
import type { AppState, AppStateSource, Attention, Network, NetworkState } from "../../types";

const LOOKS_EVERY_MS = 1000;
/** No page is busy for so long. */
const ASLEEP_MS = 60_000;

export function watchAppState(): AppStateSource {
  const read = (): AppState => (document.visibilityState === "hidden" ? "background" : "active");
  const { set, ...state } = createWatched(read());
  document.addEventListener("visibilitychange", () => set(read()));
  // Some browsers leave a page without hiding it first.
  addEventListener("pagehide", () => set("background"));
  addEventListener("pageshow", () => set(read()));

  let lastLook = Date.now();
  // A hidden page may have stood still as well, and was left before.
  state.onChange(() => {
    lastLook = Date.now();
  });
  /**
   * A computer may sleep with the page in view, and not every browser tells the page. Whoever wakes it may be anybody, as
   * with any other return. A clock that was set ahead looks the same.
   */
  function look(): void {
    const before = lastLook;
    lastLook = Date.now();
    if (lastLook - before <= ASLEEP_MS) return;
    set("background", before);
    set(read());
  }
  setInterval(look, LOOKS_EVERY_MS);
  return state;
}

/** Nobody reads for so long without touching anything. */
const GONE_AFTER_MS = 2 * 60_000;
/** No "scroll": the messages scroll by themselves when one comes. */
const TOUCHES = ["pointerdown", "click", "wheel", "keydown", "input"];

/**
 * Of somebody who reads with a screen reader, the page may hear no more than that the focus moves. The app moves it too, for
 * a call that comes: its script goes on then, and no promise is kept between two listeners.
 */
function onMovedFocus(listener: () => void): void {
  let isByScript = true;
  const noteScript = () => {
    isByScript = true;
    queueMicrotask(() => {
      isByScript = false;
    });
  };
  addEventListener("focusin", noteScript, { capture: true });
  addEventListener("focusin", () => isByScript || listener());
}

export function watchAttention(): Attention {
  // Nothing covers a phone's window, and what stands beside another app there is read without having the focus.
  const phone = matchMedia("(pointer: coarse)");
  const isAhead = () => phone.matches || document.hasFocus();
  const { set, ...attention } = createWatched(isAhead());
  let timer: ReturnType<typeof setTimeout> | undefined;
  function note(): void {
    clearTimeout(timer);
    timer = setTimeout(() => set(false), GONE_AFTER_MS);
    set(isAhead());
  }
  note();
  const how = { capture: true, passive: true };
  for (const touch of TOUCHES) addEventListener(touch, note, how);
  // Some browsers tell of a mouse that rests on what scrolls, too.
  const noteMove = ({ movementX, movementY }: PointerEvent) => (movementX || movementY) && note();
  addEventListener("pointermove", noteMove, how);
  onMovedFocus(note);
  for (const coming of ["focus", "pageshow"]) addEventListener(coming, note);
  document.addEventListener("visibilitychange", note);
  addEventListener("blur", () => phone.matches || set(false));
  return { ...attention, isAhead };
}

const QUALITIES = { "slow-2g": "weak", "2g": "weak", "3g": "moderate" } as const;

interface Line {
  effectiveType?: keyof typeof QUALITIES;
  type?: string;
  saveData?: boolean;
}

/** Not every browser judges its line, and the compiler doesn't know of this property. */
const line = (): Line => Reflect.get(navigator, "connection") ?? {};

function lineQuality(): ReturnType<Network["quality"]> {
  const { effectiveType } = line();
  return (effectiveType && QUALITIES[effectiveType]) ?? "ok";
}

function networkState(connected: boolean): NetworkState {
  const { type = "unknown", saveData = false } = line();
  if (!connected) return { connected, type: "none", expensive: saveData };
  if (type === "cellular") return { connected, type, expensive: true };
  return { connected, type: type === "ethernet" ? type : "wifi", expensive: saveData };
}

export function watchNetwork(): Network {
  const { current, onChange, set } = createWatched(navigator.onLine);
  const states = createListeners();
  addEventListener("online", () => set(true));
  addEventListener("offline", () => set(false));
  onChange(() => states.tell());
  const connection: unknown = Reflect.get(navigator, "connection");
  if (connection instanceof EventTarget) connection.addEventListener("change", () => states.tell());
  return {
    isConnected: current,
    onChange,
    onStateChange: states.add,
    quality: () => (current() ? lineQuality() : "weak"),
    state: () => networkState(current()),
    knowsLine: () => (line().type ?? "unknown") !== "unknown",
  };
}

/**
 * - `modal`: sheets and full modals, ordered among themselves by priority.
 * - `front`: alerts, menus, action sheets and the spinner. Above all that is open when they come, yet
 *   a lock that comes later covers them.
 * - `lock`: the PIN lock. No priority lifts a modal over it.
 * - `overLock`: what the lock itself opens, such as the ways to recover a PIN.
 */
export type LayerRank = "modal" | "front" | "lock" | "overLock";

const LEVELS = { modal: 0, front: 1, lock: 2, overLock: 3, frontOverLock: 4 };

interface OpenLayer {
  element: HTMLElement;
  level: number;
  priority: number;
  dismiss: () => void;
}

/** Bottom first. */
let layers: OpenLayer[] = [];
let screens: HTMLElement | null = null;
const listeners = new Set<() => void>();

function setCovered(element: HTMLElement, isCovered: boolean): void {
  element.inert = isCovered;
  // Not every tool that reads a page by its roles knows `inert`.
  element.ariaHidden = isCovered ? "true" : null;
}

/** Only the top layer can be reached by finger, keyboard or screen reader. */
function arrange(): void {
  layers.forEach(({ element }, index) => {
    // The place in the list, since priorities exceed what z-index can hold.
    element.style.zIndex = String(index + 1);
    setCovered(element, index < layers.length - 1);
  });
  if (screens) setCovered(screens, layers.length > 0);
  for (const listener of listeners) listener();
}

/** Hears of every layer that comes or goes. */
export function subscribeToLayers(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Names the element that holds the screens, which lies under every layer. */
export function setScreensElement(element: HTMLElement | null): void {
  screens = element;
  arrange();
}

/** Returns the function that takes the layer out again. */
export function addLayer(layer: Omit<OpenLayer, "level"> & { rank: LayerRank }): () => void {
  const isLocked = layers.some(({ level }) => level === LEVELS.lock || level === LEVELS.overLock);
  const level = LEVELS[layer.rank === "front" && isLocked ? "frontOverLock" : layer.rank];
  const added = { ...layer, level };
  layers = [...layers, added].sort((a, b) => a.level - b.level || a.priority - b.priority);
  arrange();
  return () => {
    layers = layers.filter((other) => other !== added);
    setCovered(added.element, true);
    arrange();
  };
}

export function topLayerElement(): HTMLElement | undefined {
  return layers.at(-1)?.element;
}

/** For Escape and the back key. False when no layer is open, so that the key is the screen's. */
export function dismissTopLayer(): boolean {
  const top = layers.at(-1);
  top?.dismiss();
  return top !== undefined;
}

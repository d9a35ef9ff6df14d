/** Which layers are open, in what order, and what they cover. */
import { isAppLocked } from "@/core/appLock";
import { createStore } from "@/core/createStore";
import { keepOutOfDocument } from "./outOfDocument";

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

interface NewLayer extends Omit<OpenLayer, "level"> {
  rank: LayerRank;
}

/** Bottom first. */
const openLayers = createStore<readonly OpenLayer[]>([]);
/**
 * The levels of all layers that are drawn, leaving ones too: in a hidden page their leaving may
 * never end.
 */
const drawnLayers = new Map<HTMLElement, number>();
/** Layers that stay in the document under a lock, as nothing else does. */
const stayingLayers = new WeakSet<HTMLElement>();
let screens: HTMLElement | null = null;

const hasLock = (layers: readonly OpenLayer[]) =>
  layers.some(({ level }) => level === LEVELS.lock || level === LEVELS.overLock);

function setCovered(element: HTMLElement, isCovered: boolean): void {
  element.inert = isCovered;
  // Not every tool that reads a page by its roles knows `inert`.
  element.ariaHidden = isCovered ? "true" : null;
}

/**
 * Asks the app's lock as well: what a lock opens, such as the ways to recover a PIN, may also open
 * without one.
 */
function withhold(layers: readonly OpenLayer[]): void {
  const isLocked = isAppLocked() && hasLock(layers);
  for (const [element, level] of drawnLayers) {
    const isCovered = level < LEVELS.lock && !stayingLayers.has(element);
    keepOutOfDocument(element, isLocked && isCovered);
  }
  if (screens) keepOutOfDocument(screens, isLocked);
}

/** Only the top layer can be reached by finger, keyboard or screen reader. */
function arrange(layers: readonly OpenLayer[]): void {
  layers.forEach(({ element }, index) => {
    // The place in the list, since priorities exceed what z-index can hold.
    element.style.zIndex = String(index + 1);
    setCovered(element, index < layers.length - 1);
  });
  if (screens) setCovered(screens, layers.length > 0);
  withhold(layers);
  openLayers.set(layers);
}

/** Hears of every layer that comes or goes. */
export const subscribeToLayers = openLayers.subscribe;

/** Names the element that holds the screens, which lies under every layer. */
export function setScreensElement(element: HTMLElement | null): void {
  screens = element;
  arrange(openLayers.get());
}

/** Returns the function that takes the layer out again. It is drawn until `forgetLayer`. */
export function addLayer({ rank, ...layer }: NewLayer): () => void {
  const layers = openLayers.get();
  const level = LEVELS[rank === "front" && hasLock(layers) ? "frontOverLock" : rank];
  const added = { ...layer, level };
  drawnLayers.set(layer.element, level);
  arrange([...layers, added].sort((a, b) => a.level - b.level || a.priority - b.priority));
  return () => {
    setCovered(added.element, true);
    arrange(openLayers.get().filter((other) => other !== added));
  };
}

/** May change while the layer is open, which keeps its place among the others. */
export function letStayUnderLocks(element: HTMLElement, stays: boolean): void {
  if (stays) stayingLayers.add(element);
  else stayingLayers.delete(element);
  withhold(openLayers.get());
}

export function forgetLayer(element: HTMLElement): void {
  drawnLayers.delete(element);
}

export function topLayerElement(): HTMLElement | undefined {
  return openLayers.get().at(-1)?.element;
}

/** For Escape and the back key. False when no layer is open, so that the key is the screen's. */
export function dismissTopLayer(): boolean {
  const top = openLayers.get().at(-1);
  top?.dismiss();
  return top !== undefined;
}

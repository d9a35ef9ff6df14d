/** Which layers are open, in what order, and what they cover. */
import { isAppLocked } from "@/core/appLock";
import { createStore } from "@/core/createStore";
import { keepOutOfDocument } from "./outOfDocument";

/**
 * - `modal`: sheets and full modals, ordered among themselves by priority.
 * - `front`: alerts, menus, action sheets and the spinner. Above all that is open when they come, yet
 *   a lock that comes later covers them.
 * - `call`: as `front`, but under every lock, whichever came first.
 * - `lock`: the PIN lock. No priority lifts a modal over it.
 * - `overLock`: what the lock itself opens, such as the ways to recover a PIN.
 */
export type LayerRank = "modal" | "front" | "call" | "lock" | "overLock";

const LEVELS = { modal: 0, front: 1, call: 1, lock: 2, overLock: 3, lifted: 4 };

interface NewLayer {
  element: HTMLElement;
  rank: LayerRank;
  priority: number;
  dismiss: () => void;
}

interface OpenLayer extends NewLayer {
  isLifted: boolean;
}

/** Bottom first. */
const openLayers = createStore<readonly OpenLayer[]>([]);
/** All that are drawn, leaving ones too: in a hidden page their leaving may never end. */
const drawnLayers = new Map<HTMLElement, OpenLayer>();
let screens: HTMLElement | null = null;

const hasLock = (layers: readonly OpenLayer[]) =>
  layers.some(({ rank }) => rank === "lock" || rank === "overLock");

/** Whether it comes over a lock, or over what a lock may open. A call does only while nothing is locked. */
const rises = (rank: LayerRank) => rank === "front" || (rank === "call" && !isAppLocked());

const levelOf = ({ rank, isLifted }: OpenLayer) =>
  LEVELS[isLifted && rises(rank) ? "lifted" : rank];

function setCovered(element: HTMLElement, isCovered: boolean): void {
  element.inert = isCovered;
  // Not every tool that reads a page by its roles knows `inert`.
  element.ariaHidden = isCovered ? "true" : null;
}

/** Leaving ones too. */
export const hasLayersUnderLock = () =>
  [...drawnLayers.values()].some((layer) => levelOf(layer) < LEVELS.lock);

/**
 * Asks the app's lock as well: what a lock opens, such as the ways to recover a PIN, may also open
 * without one.
 */
function withhold(layers: readonly OpenLayer[]): void {
  const isLocked = isAppLocked() && hasLock(layers);
  for (const [element, layer] of drawnLayers) {
    keepOutOfDocument(element, isLocked && levelOf(layer) < LEVELS.lock);
  }
  if (screens) keepOutOfDocument(screens, isLocked);
}

/** Only the top layer can be reached by finger, keyboard or screen reader. */
function arrange(unsorted: readonly OpenLayer[]): void {
  const layers = unsorted.toSorted((a, b) => levelOf(a) - levelOf(b) || a.priority - b.priority);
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
export function addLayer(layer: NewLayer): () => void {
  const layers = openLayers.get();
  const added = { ...layer, isLifted: rises(layer.rank) && hasLock(layers) };
  drawnLayers.set(layer.element, added);
  arrange([...layers, added]);
  return () => {
    setCovered(added.element, true);
    arrange(openLayers.get().filter((other) => other !== added));
  };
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

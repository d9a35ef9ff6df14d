import { LAYOUT_SLOTS } from "@/wire/enums";
import { isRecord, parseJson, recordFrom } from "@/wire/json";
import { createStore, useStore } from "../createStore";
import { prefs } from "../prefs";

export const SDUI_SUPPORTED_VERSION = 2;

export type LayoutSlot = (typeof LAYOUT_SLOTS)[number];

/** A piece of interface that the server places into a slot. Further fields pass through unread. */
export interface ServerLayout {
  slot: LayoutSlot;
  id: string;
  version: number;
  root: { type: string; [field: string]: unknown };
  [field: string]: unknown;
}

const FOR_EVER = 0;
const DAY_MS = 86_400_000;

/** Counts the changes; the layouts themselves are kept in the preferences. */
const revision = createStore(0);
/** A screen redraws when it is handed another object, so each stored text is decoded once. */
const decoded = new Map<LayoutSlot, { text: string; layout: ServerLayout | null }>();

function isLayoutFor(slot: LayoutSlot, value: unknown): value is ServerLayout {
  return (
    isRecord(value) &&
    value.slot === slot &&
    typeof value.id === "string" &&
    typeof value.version === "number" &&
    value.version <= SDUI_SUPPORTED_VERSION &&
    isRecord(value.root) &&
    typeof value.root.type === "string"
  );
}

function announceChange(): void {
  revision.set(revision.get() + 1);
}

function applyToSlot(slot: LayoutSlot, value: unknown): void {
  const clears = value === null || (isRecord(value) && Object.keys(value).length === 0);
  if (clears) prefs.sdui_layout.of(slot).remove();
  else if (isLayoutFor(slot, value)) prefs.sdui_layout.of(slot).set(JSON.stringify(value));
}

/** Takes one layout or a map from slot to layout. What doesn't fit leaves its slot as it was. */
export function applyServerLayouts(payload: unknown): void {
  const first: unknown = Array.isArray(payload) ? payload[0] : payload;
  const content = recordFrom(isRecord(first) && first.payload ? first.payload : first);
  const isSingleLayout = typeof content.slot === "string" && Boolean(content.root);
  const bySlot = isSingleLayout ? { [String(content.slot)]: content } : content;
  for (const slot of LAYOUT_SLOTS) applyToSlot(slot, bySlot[slot]);
  announceChange();
}

/** Hides a layout for that many days, or for ever without them. */
export function dismissLayout(id: string, days = 0): void {
  const until = days ? Date.now() + days * DAY_MS : FOR_EVER;
  prefs.sdui_dismissed.set({ ...prefs.sdui_dismissed.get(), [id]: until });
  announceChange();
}

function storedLayout(slot: LayoutSlot): ServerLayout | null {
  const text = prefs.sdui_layout.of(slot).get();
  const known = decoded.get(slot);
  if (known?.text === text) return known.layout;
  const value = parseJson(text);
  const layout = isLayoutFor(slot, value) ? value : null;
  decoded.set(slot, { text, layout });
  return layout;
}

/** What a slot shows now. */
export function getServerLayout(slot: LayoutSlot): ServerLayout | null {
  const layout = storedLayout(slot);
  if (!layout) return null;
  const until = prefs.sdui_dismissed.get()[layout.id];
  const isDismissed = typeof until === "number" && (until === FOR_EVER || until > Date.now());
  return isDismissed ? null : layout;
}

export function useServerLayout(slot: LayoutSlot): ServerLayout | null {
  return useStore(revision, () => getServerLayout(slot));
}

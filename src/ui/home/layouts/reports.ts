/*
 * Sends a layout's events over the socket and keeps in the preferences which of them have gone
 * out.
 */
import { prefs } from "@/core/prefs";
import { socketService } from "@/transport";
import { EScoketEvents } from "@/wire/enums";

export type BannerEvent = "shown" | "tap" | "dismiss";

/** At most once for each layout and event. */
export function trackBannerEvent(id: string, event: BannerEvent, action?: string): void {
  const reported = prefs.sdui_reported.get();
  // The action isn't part of the key: once "spring:tap" is stored, a tap with another action isn't
  // sent.
  const key = `${id}:${event}`;
  if (!id || reported[key]) return;
  prefs.sdui_reported.set({ ...reported, [key]: 1 });
  socketService.emitSocketEvent(EScoketEvents.UI_LAYOUT_EVENT, { id, event, action });
}

import { prefService } from "@/core/prefs";
import { socketService } from "@/transport";
import { EScoketEvents } from "@/wire/enums";
import { recordFrom } from "@/wire/json";

export type BannerEvent = "shown" | "tap" | "dismiss";

const REPORTED_KEY = "sdui_reported";

/** At most once for each layout and event. */
export function trackBannerEvent(id: string, event: BannerEvent, action?: string): void {
  const reported = recordFrom(prefService.getSetting(REPORTED_KEY));
  const key = `${id}:${event}`;
  if (!id || reported[key]) return;
  prefService.setSetting(REPORTED_KEY, JSON.stringify({ ...reported, [key]: 1 }));
  socketService.emitSocketEvent(EScoketEvents.UI_LAYOUT_EVENT, { id, event, action });
}

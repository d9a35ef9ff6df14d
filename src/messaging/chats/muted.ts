import { getAccurateTime } from "@/core/time/clock";
import { numberFrom } from "@/wire/fields";
import type { ConversationInput } from "@/wire/records/conversation";
import { MINUTE_MS } from "@/wire/time";

/** By the clock: a stored mute stays on its chat until the next connection settles it. */
export function isMuteOn({ mutedAt, mutedDuration }: ConversationInput): boolean {
  const start = numberFrom(mutedAt);
  const minutes = numberFrom(mutedDuration);
  return start > 0 && (!minutes || getAccurateTime() <= start + minutes * MINUTE_MS);
}

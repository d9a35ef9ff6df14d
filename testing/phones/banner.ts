import { friendProfileFrom } from "@/wire/records/friend";
import type { MessageDraft } from "@/wire/records/message";

/** Called in a phone's `load`. */
export async function loadBanner() {
  const { controlPorts } = await import("@/messaging/control/ports");
  const { shownBanner } = await import("@/ui/shell/banner/banners");
  return {
    /** Answers as in the banner of that message, which leaves as "Send" is pressed. */
    async answerInBanner(message: MessageDraft, userNumber: string, text: string): Promise<void> {
      const sender = friendProfileFrom({ userNumber });
      const times = { durationMs: 4000, animationMs: 500 };
      void controlPorts.showBanner({ message, sender, image: "", ...times });
      const banner = shownBanner.get();
      banner?.end(false);
      await banner?.reply?.(text);
    },
  };
}

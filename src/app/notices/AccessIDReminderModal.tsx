import { currentUserNumber } from "@/core/account";
import type { PropsOfModal } from "@/core/modals";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { ThemeInvitation } from "@/ui/chat/wallpapers/ThemePopup";

declare module "@/core/modals" {
  interface ModalProps {
    /** The opener closes it. */
    AccessIDReminderModal: { callBack(): void };
  }
}

const PAUSE_MS = 72 * 60 * 60 * 1000;

/** Invites to choose a theme. Only the main button puts the next reminder off. */
export function AccessIDReminderModal({ callBack }: PropsOfModal<"AccessIDReminderModal">) {
  function accept(): void {
    prefs.ACCESS_ID_REMINDER_TIME.of(currentUserNumber()).set(getAccurateTime() + PAUSE_MS);
    callBack();
  }

  return <ThemeInvitation onAccept={accept} onClose={callBack} />;
}

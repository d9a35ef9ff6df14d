import { emitModalData } from "@/core/modals";

/** The sheet of the settings tab, or the card under the home header. */
export type SwitchPanel = "SlideUpPanel" | "SwitchModal";

export function closePanels(): void {
  emitModalData("SlideUpPanel", false);
  emitModalData("SwitchModal", false);
}

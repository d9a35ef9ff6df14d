/*
 * Asks before leaving the app; a yes sends out the farewells, then kills the app after a fixed
 * wait.
 */
import { alertService } from "@/core/alerts";
import { EListners } from "@/core/channels";
import { socketEmitter } from "@/core/commands";
import { emitLocalEvent } from "@/core/events";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { ECallConfigEventAction } from "@/wire/enums";

/** Lets the end of a call and the socket's goodbye leave first. */
const FAREWELL_MS = 200;

function exit(): void {
  emitLocalEvent(EListners.callListners, { action: ECallConfigEventAction.signOutDuringACall });
  socketEmitter({ type: "disconnectSocket" });
  // Nothing confirms that the farewells arrived: the app ends after 200 ms either way.
  setTimeout(() => void device.screen.killApp(), FAREWELL_MS);
}

/**
 * `handleRequest` calls this instead of setting the stack, so a no leaves the screens as they
 * were.
 */
export function confirmExit(): void {
  alertService.alert({
    title: "Yarvo",
    message: translateText("ARE_YOU_SURE_EXIT"),
    buttons: [
      { text: translateText("NO"), style: "cancel" },
      { text: translateText("YES"), onPress: exit },
    ],
    isPlain: true,
  });
}

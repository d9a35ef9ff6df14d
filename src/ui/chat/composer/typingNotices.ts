import { socketService } from "@/transport";

/** The message gets there first, so that it takes the place of the dots. */
const STOP_AFTER_SEND_MS = 300;

/** Tells a partner of the typing. Without one, as in a note to self, nobody is told. */
export function createTypingNotices(to: string | undefined) {
  let stop: ReturnType<typeof setTimeout> | undefined;
  const tell = (event: string) => to && socketService.emitSocketEvent(event, { to });
  return {
    typed(): void {
      clearTimeout(stop);
      tell("typing");
    },
    sent(): void {
      clearTimeout(stop);
      stop = setTimeout(() => tell("stopTyping"), STOP_AFTER_SEND_MS);
    },
  };
}

import { apiService } from "@/api";
import { EListners } from "@/core/channels";
import { ownRecord } from "@/core/corvel";
import { allOf, emitLocalEvent } from "@/core/events";
import { device } from "@/device";
import { isOn } from "@/wire/json";
import { DEAD_AFTER_SECONDS, PING_EVERY_SECONDS } from "@/wire/socket/line";
import { updateSocket } from "./status";

const ASK_EVERY_MS = 1000 * PING_EVERY_SECONDS;
const ANSWER_WAIT_MS = 1000 * (DEAD_AFTER_SECONDS - PING_EVERY_SECONDS);
const ASK_AGAIN_MS = 2500;

/**
 * An open decoy has no connection that could end. But whoever cuts its line sees what he would see in the real app, as soon as
 * there. The server isn't told who asks. Returns what ends it.
 */
export function imitateConnection(): () => void {
  let next: ReturnType<typeof setTimeout> | undefined;
  let lastQuestion = 0;

  async function look(): Promise<void> {
    clearTimeout(next);
    const question = ++lastQuestion;
    if (device.appState.current() !== "active") return;
    const isThere = await apiService.isServerThere(ANSWER_WAIT_MS);
    if (question !== lastQuestion) return;
    next = setTimeout(look, isThere ? ASK_EVERY_MS : ASK_AGAIN_MS);
    updateSocket(isThere);
    if (!isThere && isOn(ownRecord.get().stealthWipeout)) {
      emitLocalEvent(EListners.stealthWipeout, true);
    }
  }

  /** The real app hangs up as it is left, and connects anew. */
  function reconnect(): void {
    updateSocket();
    void look();
  }

  const stop = allOf(device.network.onChange(look), device.appState.onChange(reconnect));
  void look();
  return () => {
    stop();
    clearTimeout(next);
    lastQuestion++;
  };
}

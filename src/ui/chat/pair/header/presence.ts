import * as z from "zod/mini";
import { EListners, presenceChannel } from "@/core/channels";
import { logFailure } from "@/core/debugLog";
import { subscribeTo } from "@/core/events";
import { isSocketConnected, socketState } from "@/core/state/socket";
import { SocketDownError, socketService } from "@/transport";
import { hideOnlineStatusEvent, userOfflineEvent, userOnlineEvent } from "@/wire/socket/presence";
import { checked } from "@/wire/socket/shapes";

export type Presence = { is: "unknown" | "hidden" | "online" } | { is: "away"; since: number };

const UNKNOWN: Presence = { is: "unknown" };
/** Nothing is told of this person, nor will it be soon. */
export const HIDDEN: Presence = { is: "hidden" };

/** Of whom the server last told nothing. */
const hiding = new Set<string>();

/** What to expect until the server tells more. */
export const expectedPresence = (userId: string): Presence =>
  hiding.has(userId) ? HIDDEN : UNKNOWN;

const reportShape = z.object({
  online: z.nullish(z.boolean()),
  lastSeen: z.nullish(z.string()),
  hideLastSeen: z.nullish(z.boolean()),
});

function presenceFrom(value: unknown): Presence {
  const report = checked(reportShape, value);
  if (!report) return UNKNOWN;
  if (report.hideLastSeen) return HIDDEN;
  if (report.online) return { is: "online" };
  const since = Date.parse(report.lastSeen ?? "");
  return Number.isNaN(since) ? UNKNOWN : { is: "away", since };
}

/** Follows somebody until the result is called. The server forgets a watcher with its connection. */
export function watchPresence(userId: string, onChange: (presence: Presence) => void): () => void {
  let isWatching = true;
  function report(value: unknown): void {
    if (!isWatching) return;
    const presence = presenceFrom(value);
    if (presence === HIDDEN) hiding.add(userId);
    else hiding.delete(userId);
    onChange(presence);
  }

  function ask(): void {
    socketService.askServer("checkUserStatus", { userId }).then(report, (error: unknown) => {
      if (!(error instanceof SocketDownError)) logFailure("Asking who is online", error);
    });
  }

  const endings = [
    subscribeTo(presenceChannel(userOnlineEvent(userId)), () => report({ online: true })),
    subscribeTo(presenceChannel(userOfflineEvent(userId)), report),
    subscribeTo(presenceChannel(hideOnlineStatusEvent(userId)), () =>
      report({ hideLastSeen: true }),
    ),
    // Without a connection nobody would say that the person has gone.
    socketState.subscribe(() => isSocketConnected() || onChange(expectedPresence(userId))),
    subscribeTo(EListners.socketConnectionSuccessListner, ask),
    subscribeTo(EListners.appStateListner, (state) => state === "active" && ask()),
  ];
  ask();
  return () => {
    isWatching = false;
    for (const end of endings) end();
  };
}

/*
 * Works out whether an account is online and when it was last seen, and tells the sockets that
 * watch it. Direct answers and pushed changes both pass through one check of privacy and blocking,
 * run for each watcher, so the two can't disagree. News of hiding skips that check.
 */
import { hideOnlineStatusEvent, userOfflineEvent, userOnlineEvent } from "@/wire/socket/presence";
import type { Store } from "../store";
import { dateText } from "../time";
import type { Hub } from "./hub";

function lastSeenOf({ devices }: Store, account: string): string {
  const moments = devices.holding(account).flatMap(({ lastSeen }) => lastSeen ?? []);
  // `Math.max` of nothing is -Infinity, so an account without a recorded moment is passed on as
  // null.
  return dateText(moments.length > 0 ? Math.max(...moments) : null);
}

/** What `asker` may know of whether `account` is here. */
export function presenceOf({ store }: Hub, asker: string, account: string) {
  const isHidden =
    store.accounts.get(account).profile.hideLastSeen ||
    store.contacts.isBlockedEitherWay(asker, account);
  // Hiding and blocking give the same answer, so the asker can't tell one from the other.
  if (isHidden) return { hideLastSeen: true } as const;
  const online = store.devices.isConnected(account);
  return { online, lastSeen: lastSeenOf(store, account), hideLastSeen: false } as const;
}

/** Tells those who watch the account, and may, that it has come or gone. */
export function announcePresence(hub: Hub, account: string): void {
  for (const watcher of hub.connections.watchersOf(account)) {
    const presence = presenceOf(hub, watcher.account, account);
    if (presence.hideLastSeen) continue;
    const { online, lastSeen } = presence;
    if (online) hub.post.sendPlain(watcher, userOnlineEvent(account));
    else hub.post.sendPlain(watcher, userOfflineEvent(account), { id: account, lastSeen });
  }
}

export function announceHiding({ connections, post }: Hub, account: string): void {
  for (const watcher of connections.watchersOf(account)) {
    post.sendPlain(watcher, hideOnlineStatusEvent(account));
  }
}

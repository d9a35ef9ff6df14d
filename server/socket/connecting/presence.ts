import { hideOnlineStatusEvent, userOfflineEvent, userOnlineEvent } from "@/wire/socket/presence";
import type { Asker } from "../../security/lookups";
import type { Store } from "../../store";
import { dateText } from "../../time";
import type { Hub } from "../hub";
import { reach } from "../post/gate";

function lastSeenOf({ devices }: Store, account: string): string {
  const moments = devices.holding(account).flatMap(({ lastSeen }) => lastSeen ?? []);
  return dateText(moments.length > 0 ? Math.max(...moments) : null);
}

/** What `asker` may know of whether `account` is here. */
export function presenceOf({ store }: Hub, asker: Asker, account: string) {
  // A block counts either way, so it doesn't matter who is taken for the sender.
  const isOpen = asker.account === account || reach(store, asker, account, "presence");
  if (!isOpen || store.accounts.get(account).profile.hideLastSeen) {
    return { hideLastSeen: true } as const;
  }
  const online = store.devices.isConnected(account);
  return { online, lastSeen: lastSeenOf(store, account), hideLastSeen: false } as const;
}

function tellWatchers(hub: Hub, watched: Asker, event: string, ...payload: unknown[]): void {
  const watchers = [...hub.connections.watchersOf(watched.account)].map(({ account }) => account);
  for (const watcher of new Set(watchers)) {
    const audience = reach(hub.store, watched, watcher, "presence");
    if (audience) hub.post.tellWatchers(audience, event, ...payload);
  }
}

/** Tells those who watch the account, and may, that it has come or gone. */
export function announcePresence(hub: Hub, watched: Asker): void {
  const { account } = watched;
  const { online, lastSeen, hideLastSeen } = presenceOf(hub, watched, account);
  if (hideLastSeen) return;
  if (online) tellWatchers(hub, watched, userOnlineEvent(account));
  else tellWatchers(hub, watched, userOfflineEvent(account), { id: account, lastSeen });
}

/** Tells them that the account hides this from now on, or shows it again. */
export function announceHiding(hub: Hub, watched: Asker): void {
  const { account } = watched;
  if (hub.store.accounts.get(account).profile.hideLastSeen) {
    tellWatchers(hub, watched, hideOnlineStatusEvent(account));
  } else announcePresence(hub, watched);
}

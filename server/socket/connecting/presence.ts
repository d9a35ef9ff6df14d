import { hideOnlineStatusEvent, userOfflineEvent, userOnlineEvent } from "@/wire/socket/presence";
import type { Asker } from "../../security/lookups";
import { inStretches } from "../../steps";
import type { Store } from "../../store";
import { dateText } from "../../time";
import type { Hub } from "../hub";
import { reach } from "../post/gate";

function lastSeenOf({ devices }: Store, account: string): string {
  const moments = devices.holding(account).flatMap(({ lastSeen }) => lastSeen ?? []);
  return dateText(moments.length > 0 ? Math.max(...moments) : null);
}

/** Whether nobody may see if the account is here. */
export const isHiding = ({ store }: Hub, account: string): boolean =>
  store.accounts.get(account).profile.hideLastSeen;

/** What `asker` may know of whether `account` is here. */
export function presenceOf(hub: Hub, asker: Asker, account: string) {
  const { store } = hub;
  // A block counts either way, so it doesn't matter who is taken for the sender.
  const isOpen = asker.account === account || reach(store, asker, account, "presence");
  if (!isOpen || isHiding(hub, account)) {
    return { hideLastSeen: true } as const;
  }
  const online = store.devices.isConnected(account);
  return { online, lastSeen: lastSeenOf(store, account), hideLastSeen: false } as const;
}

type News = readonly [event: string, ...payload: unknown[]];

/**
 * Thousands may watch somebody who comes and goes without a pause, so it is an errand. Each is told what holds by then;
 * where that is nothing, another errand follows.
 */
function tellWatchers(hub: Hub, watched: Asker, what: string, news: () => News | null): void {
  const watchers = () =>
    new Set([...hub.connections.watchersOf(watched.account)].map(({ account }) => account));
  if (watchers().size === 0) return;
  hub.errands.run(watched, what, () =>
    inStretches(watchers(), (watcher) => {
      const [event, ...payload] = news() ?? [];
      const audience = event && reach(hub.store, watched, watcher, "presence");
      if (audience) hub.post.tellWatchers(audience, event, ...payload);
    }),
  );
}

/** Tells those who watch the account, and may, that it has come or gone. */
export function announcePresence(hub: Hub, watched: Asker): void {
  const { account } = watched;
  tellWatchers(hub, watched, "Telling who is here", () => {
    const { online, lastSeen, hideLastSeen } = presenceOf(hub, watched, account);
    if (hideLastSeen) return null;
    return online
      ? [userOnlineEvent(account)]
      : [userOfflineEvent(account), { id: account, lastSeen }];
  });
}

/** Tells them that the account hides this from now on, or shows it again. */
export function announceHiding(hub: Hub, watched: Asker): void {
  const { account } = watched;
  if (isHiding(hub, account)) {
    tellWatchers(hub, watched, "Telling who hides", () =>
      isHiding(hub, account) ? [hideOnlineStatusEvent(account)] : null,
    );
  } else announcePresence(hub, watched);
}

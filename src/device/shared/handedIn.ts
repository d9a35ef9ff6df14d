import type { HandedIn, Links } from "../types";
import { createListeners } from "./listeners";

/** After an hour nobody expects the share any more. */
const KEPT_MS = 60 * 60 * 1000;

export interface WaitingShare extends HandedIn {
  since: number;
  /** False while the share is still being written, or when that was cut short. */
  isWhole: boolean;
  /** The account that the share is for, once there is one. */
  owner?: string;
}

/** Where the system's share sheet leaves what it hands over. It outlasts the page. */
export interface ShareTarget {
  /** Something came while this page was open, from which another window may have been opened. */
  onArrival(listener: () => void): void;
  read(): Promise<WaitingShare | undefined>;
  setOwner(account: string): Promise<void>;
  /** Leaves what has come later than that. */
  clear(until: number): Promise<void>;
}

export interface Inbox extends Pick<Links, "onReceivingIntent" | "forgetIntent" | "onSharedIn"> {
  /** For what is dropped on the page, and goes with it. */
  receive(files: readonly File[], text?: string): void;
}

/** Holds what other apps hand over until the app is ready to take it. The newest replaces the rest. */
export function createInbox(target: ShareTarget): Inbox {
  const arrivals = createListeners();
  let waiting: WaitingShare | undefined;
  let expiry: ReturnType<typeof setTimeout> | undefined;
  /** Whoever else asks meanwhile may clear the share at once, which this would bring back. */
  let naming = Promise.resolve();

  async function forget(share?: HandedIn): Promise<void> {
    if (share && share !== waiting) return;
    clearTimeout(expiry);
    const until = waiting?.since ?? Infinity;
    waiting = undefined;
    await target.clear(until);
  }

  function hold(share: WaitingShare): void {
    waiting = share;
    clearTimeout(expiry);
    // A failure does no harm: the next to ask finds the share too old.
    expiry = setTimeout(() => forget().catch(() => {}), share.since + KEPT_MS - Date.now());
  }

  target.onArrival(() => {
    waiting = undefined;
    arrivals.tell();
  });

  return {
    receive(files, text = "") {
      hold({ files, text, since: Date.now(), isWhole: true });
      arrivals.tell();
    },
    onSharedIn: arrivals.add,
    forgetIntent: forget,
    async onReceivingIntent(account) {
      const stored = waiting ? undefined : await target.read();
      if (stored && !waiting) hold(stored);
      if (!waiting?.isWhole || !account) return undefined;
      const share = waiting;
      if (!share.owner) {
        share.owner = account;
        naming = target.setOwner(account);
        await naming;
      }
      await Promise.allSettled([naming]);
      if (share.owner === account) return share;
      await forget();
      return undefined;
    },
  };
}

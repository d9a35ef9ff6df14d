import { createPorts } from "@/core/ports";
import type { FriendProfile } from "@/wire/records/friend";

/** What the engine needs from the floors above it. */
export interface CallPorts {
  /** Logs the ended calls that were noted. */
  processStoredCallLogs(): Promise<void>;
  getFloatedAppVersion(version?: string): number;
  /** Asks in a message to be added, where the person's settings admit one. */
  askToBeAdded(friend: FriendProfile, account: string): Promise<void>;
}

export const [callPorts, provideCallPorts] = createPorts<CallPorts>();

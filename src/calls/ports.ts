import { createPorts } from "@/core/ports";
import type { CallLogInput } from "@/wire/records/callLog";
import type { FriendProfile } from "@/wire/records/friend";

/** What the engine needs from the floors above it. */
export interface CallPorts {
  addCallLog(log: CallLogInput, account: string): Promise<void>;
  /** Logs what the call service has noted. */
  processStoredCallLogs(): Promise<void>;
  getFloatedAppVersion(version?: string): number;
  /** Asks in a message to be added, where the person's settings admit one. */
  askToBeAdded(friend: FriendProfile, account: string): Promise<void>;
}

export const [callPorts, provideCallPorts] = createPorts<CallPorts>();

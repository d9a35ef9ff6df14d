import { navigationEmit, Screens } from "@/core/navigation";
import type { CallLogRecord } from "@/wire/records/callLog";
import type { FriendProfile } from "@/wire/records/friend";

export interface ProfileParams {
  otherUserNumber: string;
  /** Shown until the stored record has been read. */
  otherUser?: FriendProfile | null;
  /** The person's chat lies right under the profile. */
  isFromChat?: boolean;
  /** The call from which the profile was opened. */
  callLog?: CallLogRecord;
  /** Belongs to the chat, which hears of a new name, of a new contact, and that it is to be searched. */
  addFriendCallback?(result: { status: string; data?: unknown }): void;
}

declare module "@/core/navigation" {
  interface RouteParams {
    chatViewDetails: ProfileParams;
  }
}

/**
 * Lies on top of the chat it was opened from, even if the same person's profile led to that chat:
 * by its name alone, the route would go back to the older one.
 */
export function showProfile(params: ProfileParams): void {
  const key = `${params.otherUserNumber}${params.isFromChat ? "fromChat" : ""}`;
  navigationEmit({ type: "push", routeName: Screens.chatViewDetails, key, params });
}

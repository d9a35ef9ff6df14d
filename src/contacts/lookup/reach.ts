import { ECALLSTATES } from "@/wire/enums";
import type { FriendProfile } from "@/wire/records/friend";

/** How a message would get to somebody, by their settings and the chat that there is already. */
export function reachOf(
  { allowMessages, imHisFriend }: Pick<FriendProfile, "allowMessages" | "imHisFriend">,
  chat: { isSpam: boolean } | null,
): "direct" | "asRequest" | "refused" {
  if (imHisFriend) return "direct";
  if (allowMessages === ECALLSTATES.FRIENDS) return chat ? "direct" : "refused";
  const needsRequest = allowMessages === ECALLSTATES.ALLOW_CONTACT_REQ && (!chat || chat.isSpam);
  return needsRequest ? "asRequest" : "direct";
}

import { alertService } from "@/core/alerts";
import { translateText } from "@/core/texts";
import { validateCallAllowed } from "@/services/chat/callCheck";
import type { FriendProfile } from "@/wire/records/friend";

/** Where the call buttons of contacts lead. The app places no calls yet, and says so. */
export function callContact(user: FriendProfile, _isAudio = true): void {
  if (validateCallAllowed(user)) alertService.show(translateText("NOT_AVAILABLE_YET"));
}
